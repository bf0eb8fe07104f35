/*
 * Tells before typing whether a field would take a text, and after sending why a form was refused.
 * The first check runs in the page and hands back one sentence, or an empty string if nothing
 * speaks against the text; `checkText` throws on any sentence. `watchForm` has to be called before
 * whatever sends the form, since its listener hears only later events, and the function it returns
 * also ends the listening.
 */
import type { ElementHandle } from 'puppeteer-core';
import { kindOf } from './typing.ts';

/** By the type of the field. */
const WRITE = {
  date: 'Write dates as 2026-12-24.',
  time: 'Write times as 17:30.',
  'datetime-local': 'Write date and time as 2026-12-24T17:30.',
  month: 'Write months as 2026-12.',
  week: 'Write weeks as 2026-W52.',
  color: 'Write colors as #ff8800.',
  number: 'Write a number only, such as 12.5.',
  range: 'Write a number only, such as 12.5.',
};

/** Throws an error that says why a field doesn't take a text. Nothing has been typed then. */
export async function checkText(field: ElementHandle, text: string): Promise<void> {
  const fault = await field.evaluate(
    (element, wanted, kind, write: Record<string, string>) => {
      const one = element as HTMLInputElement;
      if (one.matches(':disabled, [aria-disabled=true]')) return 'It is disabled.';
      if (kind === 'list') return '';
      if (kind === 'slider') return Number.isNaN(Number.parseFloat(wanted)) ? write.number : '';
      if (one.readOnly) return 'It is read-only; a click may open a choice.';
      const isField = one.matches(
        'textarea, input:not([type=button], [type=submit], [type=reset], [type=image], [type=checkbox], [type=radio])',
      );
      if (!isField && one.isContentEditable) return '';
      if (!isField) return "It isn't a field; use click.";
      if (!wanted) return '';
      // Browsers apply this limit only to what a user types, so the copy below wouldn't report it.
      if (one.maxLength >= 0 && wanted.length > one.maxLength) {
        return `It takes at most ${one.maxLength} characters.`;
      }
      // The copy has the same attributes, such as `min` and `pattern`, while the page's own field
      // keeps its value. A date field turns "24.12.2026" into an empty value, which brings up the
      // hint.
      const probe = one.cloneNode() as HTMLInputElement;
      probe.value = wanted;
      const hint = write[one.type];
      // Color fields are never left empty, so the text itself is tested.
      const isOther = one.type === 'color' ? !/^#[\da-f]{6}$/i.test(wanted) : !probe.value;
      if (hint && isOther) return hint;
      // With 0 to 100 in steps of 1, the copy turns 150 into 100, which differs from 150.
      if (one.type === 'range' && Number(probe.value) !== Number(wanted)) {
        return `It takes ${one.min || 0} to ${one.max || 100}, in steps of ${one.step || 1}.`;
      }
      return one.form?.noValidate
        ? ''
        : `${probe.validationMessage} ${probe.validationMessage && one.title}`.trim();
    },
    text,
    await kindOf(field),
    WRITE,
  );
  if (fault) throw new Error(`"${text}" can't be typed there. ${fault}`);
}

/**
 * Returns a function that lists the fields that have kept a form from being sent since, each with
 * the reason.
 */
export async function watchForm(element: ElementHandle): Promise<() => Promise<string[]>> {
  const watched = await element.evaluateHandle((one) => {
    const faults: string[] = [];
    const listening = new AbortController();
    const add = ({ target }: Event) => {
      const { labels, textContent, name, validationMessage } = target as HTMLInputElement;
      const label = labels?.[0]?.textContent?.replace(textContent ?? '', '').trim();
      faults.push(`"${label || name}": ${validationMessage}`);
    };
    const { form } = one as HTMLInputElement;
    // `invalid` doesn't bubble, so the form only hears it from its fields while capturing.
    form?.addEventListener('invalid', add, { capture: true, signal: listening.signal });
    return { faults, listening };
  });
  return () =>
    watched
      .evaluate(({ faults, listening }) => {
        listening.abort();
        return faults;
      })
      // The page has gone on to another.
      .catch(() => []);
}
