/*
 * Lists addresses beside a button that calls onLoad. It keeps no state of its own: the caller
 * decides what loading means and when the notice goes.
 */
import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../components/button.tsx';
import { ScrollBox } from '../components/scroll-box.tsx';

interface Props {
  /**
   * Needs to be free of duplicates, as each address is the React key of its line.
   */
  addresses: string[];
  /**
   * Covers all the listed addresses at once.
   */
  onLoad(): void;
}

/** Shows whole addresses, because these are what their sites learn. */
export function OutsideMediaNotice({ addresses, onLoad }: Props) {
  const { t } = useTranslation();
  const listId = useId();
  return (
    <div className="my-2 flex flex-wrap items-start gap-2">
      <Button variant="secondary" size="xs" aria-describedby={listId} onClick={onLoad}>
        {t('folder.load-external-content')}
      </Button>
      <div id={listId} className="min-w-0 flex-[1_1_240px]">
        <ScrollBox className="max-h-32">
          {addresses.map((address) => (
            <code
              key={address}
              dir="ltr"
              className="wrap-anywhere block py-0.5 text-ds-ink-muted-default text-ds-text-meta"
            >
              {address}
            </code>
          ))}
        </ScrollBox>
      </div>
    </div>
  );
}
