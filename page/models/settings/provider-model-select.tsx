/*
 * Lets the user pick one of a provider's models from grouped lists, with a button that asks the
 * parent to load them again. The parent owns the value, the groups and the loading state. The
 * lists are widened here by a saved model that they lack, and the field explains itself while
 * there is nothing to choose.
 */
import { LoaderCircle } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import {
  Select,
  SelectContent,
  SelectGroup,
  SelectItem,
  SelectLabel,
  SelectTrigger,
  SelectValue,
} from '#page/kit/components/select.tsx';
import type { ProviderModelGroup } from './model-lists.ts';

interface Props {
  providerName: string;
  value: string;
  onChange(model: string): void;
  groups: ProviderModelGroup[];
  loading: boolean;
  error: string | null | undefined;
  disabled: boolean;
  onRefresh(): void;
}

/** Offers the models that a provider lists. */
export function ProviderModelSelect({
  providerName,
  value,
  onChange,
  groups,
  loading,
  error,
  disabled,
  onRefresh,
}: Props) {
  const { t } = useTranslation();
  const isListed = groups.some(({ models }) => models.includes(value));
  // A select can only show a value that is among its items, so a model missing from the lists gets
  // a group of its own in front. With value "a/x" and groups holding only "a/y", shown has two
  // groups; with an empty value nothing is added.
  const current = value && !isListed ? [{ provider: t('setting.current'), models: [value] }] : [];
  const shown = [...current, ...groups];
  const names = { provider: providerName };

  function hint(): string {
    // Reached only if there is no error and no model to show. Loading is tested first, so it wins
    // over a missing key.
    if (loading) return t('setting.loading-models');
    return t(disabled ? 'setting.enter-api-key-first' : 'setting.click-refresh-to-load-models');
  }
  return (
    <div className="flex items-start gap-ds-8">
      <Select value={value} onValueChange={onChange} disabled={disabled || shown.length === 0}>
        <SelectTrigger
          title={t('setting.model-type-setting')}
          aria-label={t('setting.provider-model-type-label', names)}
          state={error ? 'error' : undefined}
          note={error || (shown.length === 0 && hint())}
          disabled={disabled || shown.length === 0}
          wrapperClassName="min-w-0 flex-1"
        >
          <SelectValue placeholder={t('setting.select-model-type')} />
        </SelectTrigger>
        <SelectContent className="max-h-80">
          {shown.map(({ provider, models }) => (
            <SelectGroup key={provider}>
              <SelectLabel>{provider}</SelectLabel>
              {models.map((id) => (
                <SelectItem key={id} value={id}>
                  {splitModelId(id)}
                </SelectItem>
              ))}
            </SelectGroup>
          ))}
        </SelectContent>
      </Select>
      <Button
        variant="secondary"
        size="lg"
        className="mt-[26px] shrink-0"
        aria-label={t('setting.refresh-provider-models', names)}
        disabled={disabled}
        isBusy={loading}
        onClick={onRefresh}
      >
        {loading && <LoaderCircle aria-hidden className="animate-spin" />}
        {t('setting.refresh')}
      </Button>
    </div>
  );
}

/** The id without the maker, which is the group's heading. */
function splitModelId(id: string): string {
  // Cuts at the first slash only: "a/b/c" becomes "b/c". An id without a slash (-1) or with a
  // leading one (0) stays whole, and the full id remains the item's value.
  const slash = id.indexOf('/');
  return slash > 0 ? id.slice(slash + 1) : id;
}
