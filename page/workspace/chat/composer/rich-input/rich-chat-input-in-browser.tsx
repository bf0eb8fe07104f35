import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import '#page/foundation/texts/translation.ts';
import '#page/styles.css';
import {
  getSelectedText,
  restoreCaretAtOffset,
  serializeRichInput,
} from '#page/kit/editable-text.ts';
import { tokenizeRichText } from '#page/kit/rich-text.ts';
import { renderRichInput } from './render-rich-input.ts';
import { RichChatInput } from './rich-chat-input.tsx';

// The page under test in rich-chat-input.browser.test.ts, with everything the field reported.
const changes: string[] = [];
const broughtBack: string[] = [];
const files: string[] = [];
const opened: string[] = [];
Object.assign(window, { changes, broughtBack, files, opened, lostPlaces });
window.open = (address) => {
  opened.push(String(address));
  return null;
};

/** Whatever is written like a skill or a connector is one. */
const ALL = { has: () => true };

function Screen() {
  const [text, setText] = useState('');
  Object.assign(window, { text, setText: (next: string) => flushSync(() => setText(next)) });
  return (
    <RichChatInput
      value={text}
      mentions={ALL}
      onChange={(next, _, isBack) => {
        changes.push(next);
        if (isBack) broughtBack.push(next);
        setText(next);
      }}
      onPasteFiles={(pasted) => files.push(...pasted.map(({ name }) => name))}
    />
  );
}

/**
 * The offsets at which the caret was placed but not found again. Offsets inside chips don't count.
 */
function lostPlaces(text: string): unknown[] {
  const field = document.body.appendChild(document.createElement('div'));
  field.contentEditable = 'true';
  renderRichInput(field, text, ALL);
  const lost: unknown[] = serializeRichInput(field) === text ? [] : [serializeRichInput(field)];
  let start = 0;
  const reachable = new Set([0]);
  for (const token of tokenizeRichText(text)) {
    const isChip = token.type === 'skill' || token.type === 'connector';
    for (let at = isChip ? token.text.length : 1; at <= token.text.length; at++) {
      reachable.add(start + at);
    }
    start += token.text.length;
  }
  for (const offset of reachable) {
    restoreCaretAtOffset(field, offset);
    const found = getSelectedText(field)?.end;
    if (found !== offset) lost.push({ offset, found });
  }
  field.remove();
  return lost;
}

createRoot(document.body.appendChild(document.createElement('div'))).render(<Screen />);
