/*
 * Lets the user pick several values from a searchable list, whose options come from the schema or
 * from the cloud. The button sums up the choice, and chips below it show the chosen values. The
 * menu items and the chips share toggle, which passes the changed list to the form. Search matches
 * an option's label as well as its value.
 */
import { Check } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import {
  CommandMenu,
  CommandMenuEmpty,
  CommandMenuInput,
  CommandMenuItem,
  CommandMenuList,
} from '#page/kit/components/command-menu.tsx';
import { Popover, PopoverContent, PopoverTrigger } from '#page/kit/components/popover.tsx';
import { type ConfigFieldProps, fieldLook } from './field-look.ts';
import { ValueChips } from './value-chips.tsx';

export function MultiSelectField(props: ConfigFieldProps) {
  const { t } = useTranslation();
  const { name, property, value, onChange, onTouch, form } = props;
  const loaded = form.options.get(name);
  // Options from the cloud are undefined while they load, which gives an empty list for now.
  const options = (property['api:GET'] ? loaded?.options : property['ui:options']) ?? [];
  const selected: string[] = Array.isArray(value) ? value : [];
  // The same condition enables the option queries in useConfigForm, so until it holds there is
  // nothing to choose from. The chips don't follow this lock, and chosen values can still be
  // removed.
  const isLocked = property['api:GET'] !== undefined && !form.hasCredentials;
  // The placeholder is taken out because summary shows it as the button's content. A fault of the
  // value goes before the cloud's reason for having no options.
  const { placeholder, note, state, ...look } = fieldLook({
    ...props,
    fault: props.fault ?? loaded?.refusal ?? null,
  });
  // A value without a matching option, for example while options load, is shown as it is.
  const labelOf = (one: string) => options.find((option) => option.value === one)?.label ?? one;

  function toggle(one: string): void {
    // With ['a', 'b'], toggling 'a' makes this shorter and gives ['b'], while toggling 'c' leaves
    // the length at 2 and appends it.
    const rest = selected.filter((other) => other !== one);
    const changed = rest.length < selected.length ? rest : [...selected, one];
    // An empty choice is stored as null, like a cleared text.
    onChange(changed.length > 0 ? changed : null);
    // A change counts as leaving the field, since no blur is handled here.
    onTouch();
  }
  function summary(): string {
    if (isLocked) return t('triggers.dynamic.save-credentials-first');
    const [first, second] = selected;
    if (first === undefined) return placeholder ?? t('triggers.dynamic.select-options');
    // One value shows its label, and more show their number.
    return second === undefined
      ? labelOf(first)
      : `${selected.length} ${t('triggers.dynamic.selected')}`;
  }

  return (
    <div className="flex flex-col gap-ds-6">
      <Popover>
        <PopoverTrigger {...look} note={note} state={state} disabled={look.disabled || isLocked}>
          {summary()}
        </PopoverTrigger>
        <PopoverContent>
          <CommandMenu>
            <CommandMenuInput placeholder={t('triggers.dynamic.search')} />
            <CommandMenuList aria-multiselectable>
              <CommandMenuEmpty>{t('triggers.dynamic.no-options')}</CommandMenuEmpty>
              {options.map((option) => (
                <CommandMenuItem
                  key={option.value}
                  value={`${option.label} ${option.value}`}
                  onSelect={() => toggle(option.value)}
                >
                  <Check
                    aria-hidden
                    className={joinClassNames(!selected.includes(option.value) && 'invisible')}
                  />
                  <span dir="auto" className="truncate">
                    {option.label}
                  </span>
                </CommandMenuItem>
              ))}
            </CommandMenuList>
          </CommandMenu>
        </PopoverContent>
      </Popover>
      <ValueChips values={selected} labelOf={labelOf} disabled={look.disabled} onRemove={toggle} />
    </div>
  );
}
