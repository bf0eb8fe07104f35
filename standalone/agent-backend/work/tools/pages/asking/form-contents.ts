/**
 * Returns what a click on the element sends, and where, and what else is sent with it if it is a field. Whoever allows
 * that reads it before. Runs in the page, so it can't use anything defined outside.
 */
export function readForm(node: Element) {
  // A label does what its field does.
  const one = ((node as HTMLLabelElement).control ?? node) as HTMLInputElement;
  const page = one.ownerDocument.location.href;
  const form = one.form ?? one.closest('form');
  const fields = [...(form?.elements ?? [])] as HTMLInputElement[];
  const filled = fields.filter(({ type, value, checked }) =>
    /^(checkbox|radio)$/.test(type)
      ? checked
      : value && !/^(hidden|submit|button|reset)$/.test(type),
  );
  const describe = (field: HTMLInputElement) => {
    const { labels, name: key, type, value, textContent } = field;
    // A label may contain its field.
    const label = labels?.[0]?.textContent?.replace(textContent ?? '', '').trim() || key;
    if (type === 'checkbox') return `${label}: ✓`;
    if (type === 'radio') {
      const group = field.closest('fieldset, [role=radiogroup]');
      const legend = group?.querySelector('legend')?.textContent?.trim();
      return `${legend || group?.getAttribute('aria-label') || key}: ${label}`;
    }
    const { selectedOptions } = field as unknown as HTMLSelectElement;
    const given = selectedOptions ? [...selectedOptions].map(({ text }) => text).join(', ') : value;
    const shown = type === 'password' ? '••••' : given;
    // Such as a seat or a sum that the page shows between the fields.
    return label ? `${label}: ${shown}` : shown;
  };
  // A field may be called "action".
  const way = one.getAttribute('formaction') ?? form?.getAttribute('action') ?? '';
  const [receiver = ''] = URL.canParse(way, page) ? new URL(way, page).href.split(/[?#]/) : [];
  // Longer ones, and those of letters and digits, are mostly keys.
  const hidden = fields.flatMap(({ type, name, value }) =>
    type === 'hidden' && /^(?:[\p{L}\s]{1,40}|[\d.,]{1,9})$/u.test(value)
      ? `${name}: ${value}`
      : [],
  );
  const submits = /^(submit|image)$/.test(one.type);
  return {
    sends: submits ? filled.map(describe).join('\n') : '',
    sendsBeside: filled
      .filter((field) => field !== one)
      .map(describe)
      .join('\n'),
    sendsTo: form && submits ? [receiver, ...hidden].join('\n') : '',
  };
}
