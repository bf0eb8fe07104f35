/*
 * Shows the current model and thinking effort in one button, whose menu changes either.
 * `useModelMenu` supplies the state and the actions, so the components here hold only what the
 * layout needs. The efforts are listed directly, while the models sit in three submenus, one for
 * each category, all drawn by `ModelList`. In read-only use the same texts appear as a status,
 * without a menu.
 */
import { ChevronDown } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#page/kit/components/button.tsx';
import { ChoiceRow } from '#page/kit/components/choice-row.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuGroup,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '#page/kit/components/dropdown-menu.tsx';
import {
  CategoryIcon,
  LOCAL_MODEL_PLATFORMS,
  type ModelCategory,
  ModelPickerMenuItem,
} from '#page/models/index.ts';
import {
  getCloudModelStore,
  THINKING_EFFORTS,
  type ThinkingEffort,
} from '#page/run-engine/models/index.ts';
import { CUSTOM_ENTRIES } from './describe-model.ts';
import { useModelMenu } from './use-model-menu.ts';

/**
 * Undefined comes first and stands for the default effort, so choosing it takes back an earlier
 * choice.
 */
const THINKING_EFFORT_CHOICES = [undefined, ...THINKING_EFFORTS];

interface Props {
  /**
   * Blocks the button; in read-only use it only dims the text.
   */
  disabled: boolean;
  projectId: string | undefined;
  readOnly?: boolean;
  className?: string;
}

/** Which model works, and how hard it thinks. */
export function ModelEffortMenu({ disabled, projectId, readOnly = false, className }: Props) {
  const { t } = useTranslation();
  const menu = useModelMenu(projectId);
  // Names both the current effort and the rows of the menu, so the two can't differ.
  const nameOf = (effort: ThinkingEffort | undefined) =>
    effort ? t(`layout.thinking-effort-${effort}`) : t('layout.default');
  const model = menu.current.label;
  const effort = nameOf(menu.effort);
  // The full names are repeated here because the visible text may be cut: a long model name is
  // truncated, and the effort can wrap out of sight. Both forms of the component use them.
  const names = {
    title: `${model} ${effort}`,
    'aria-label': [
      t('common.label-value', { label: t('setting.model'), value: model }),
      t('common.label-value', { label: t('layout.thinking-effort-label'), value: effort }),
    ].join('; '),
  };
  const texts = (
    // Where only the model has room, the effort wraps out of sight.
    <span className="flex max-h-[1lh] min-w-0 flex-wrap justify-end gap-x-1.5 overflow-hidden">
      <span dir="auto" className="max-w-full truncate">
        {model}
      </span>
      <span className="text-ds-ink-muted-default in-disabled:text-inherit">{effort}</span>
    </span>
  );

  // Comes after the hooks, which have to run in the same order on each render.
  if (readOnly) {
    return (
      <span
        role="status"
        {...names}
        className={joinClassNames(
          'flex h-6 min-w-0 items-center gap-1.5 px-2 font-medium text-ds-text-meta',
          disabled && 'opacity-50',
          className,
        )}
      >
        {texts}
      </span>
    );
  }
  // The cloud models are fetched anew at each opening, but not on closing. Nothing waits for them:
  // the menu opens with the models known so far, and the cloud submenu is left out while there are
  // none.
  return (
    <DropdownMenu onOpenChange={(open) => open && void getCloudModelStore().fetchCloudModels()}>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="xs"
          {...names}
          disabled={disabled}
          className={joinClassNames('min-w-0 shrink', className)}
        >
          {texts}
          <ChevronDown aria-hidden className="size-icon-xs opacity-60" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent side="top" align="end" collisionPadding={12} className="min-w-56">
        <LabelledGroup label={t('layout.thinking-effort-label')}>
          {THINKING_EFFORT_CHOICES.map((choice) => (
            <ChoiceRow
              key={choice ?? 'default'}
              isSelected={choice === menu.effort}
              onSelect={() => menu.chooseEffort(choice)}
            >
              {nameOf(choice)}
            </ChoiceRow>
          ))}
        </LabelledGroup>
        <DropdownMenuSeparator />
        <LabelledGroup label={t('setting.model')}>
          <ModelList
            {...menu}
            category="cloud"
            name={t('setting.quelix-cloud')}
            models={menu.cloudModels.map(({ id, display_name }) => ({ id, name: display_name }))}
            className="max-h-[300px] max-w-[200px]"
          />
          <ModelList
            {...menu}
            category="custom"
            name={t('setting.custom-model')}
            models={CUSTOM_ENTRIES}
            className="max-h-[440px] max-w-[220px]"
          />
          <ModelList
            {...menu}
            category="local"
            name={t('setting.local-model')}
            models={LOCAL_MODEL_PLATFORMS}
            className="max-h-[300px] max-w-[200px]"
          />
        </LabelledGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

function LabelledGroup({ label, children }: { label: string; children: ReactNode }) {
  // There are two groups in the menu, so each label needs an id of its own for `aria-labelledby`.
  const id = useId();
  return (
    <DropdownMenuGroup aria-labelledby={id}>
      <DropdownMenuLabel
        id={id}
        className="font-medium text-ds-ink-muted-default text-ds-text-meta"
      >
        {label}
      </DropdownMenuLabel>
      {children}
    </DropdownMenuGroup>
  );
}

/**
 * The shared part is taken from the hook's return type, as the whole menu object is spread into
 * each list.
 */
interface ModelListProps
  extends Pick<ReturnType<typeof useModelMenu>, 'current' | 'isConfigured' | 'choose'> {
  category: ModelCategory;
  name: string;
  /**
   * The common shape of the three sources; cloud models are mapped to it from their
   * `display_name`.
   */
  models: { id: string; name: string }[];
  className: string;
}

function ModelList({
  category,
  name,
  models,
  className,
  current,
  isConfigured,
  choose,
}: ModelListProps) {
  const { t } = useTranslation();
  // Held in state and not in a ref, so that the list is rendered again once the row exists.
  const [row, setRow] = useState<HTMLElement | null>(null);
  // The composer sits at the bottom of the window, so the list is aligned to grow upwards.
  const [shift, setShift] = useState(0);
  // An empty category has no submenu at all. This has to stay below the hooks, since the cloud
  // models can arrive between two renders.
  if (models.length === 0) return null;
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger ref={setRow}>
        <CategoryIcon category={category} />
        {name}
      </DropdownMenuSubTrigger>
      <DropdownMenuSubContent
        ref={(list) => {
          // For a row of 28 px and a list of 300 px the offset is −272 px, which puts the lower
          // edges level when the list would otherwise start at the top of the row. The callback is
          // new on each render, so the list is measured again whenever its content changes;
          // setting an equal number causes no further update, which ends the cycle. On removal
          // `list` is null and the last offset stays.
          if (row && list) setShift(row.offsetHeight - list.offsetHeight);
        }}
        alignOffset={shift}
        aria-label={name}
        className={joinClassNames('overflow-y-auto', className)}
      >
        {models.map((model) => {
          // Decides only the status mark here; a model that isn't configured can still be
          // selected, and `choose` gets it like the others. The selected mark needs both the
          // category and the id to match, so an id that occurs in two categories is marked in one
          // only.
          const configured = isConfigured(category, model.id);
          return (
            <ModelPickerMenuItem
              key={model.id}
              configured={configured}
              selected={current.category === category && current.id === model.id}
              statusLabel={t(configured ? 'setting.configured' : 'setting.not-configured')}
              label={model.name}
              onSelect={() => choose(category, model.id)}
            />
          );
        })}
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  );
}
