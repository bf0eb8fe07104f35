/*
 * Checks how workStepsOf words the steps: tool titles follow the page's language, and Markdown
 * marks are removed only where the text is meant for people. Each test feeds one agent with a
 * hand-made log.
 */
import { afterEach, expect, test } from 'vitest';
import { i18n } from '#page/foundation/texts/translation.ts';
import { workStepsOf } from './work-steps.ts';

// The language is shared by all tests here, so the switch to German must be undone.
afterEach(() => i18n.changeLanguage('en-US'));

test('steps are named in the language of the page', async () => {
  const call = { toolkit_name: 'Terminal Toolkit', method_name: 'shell exec', message: 'ls' };
  const log = [{ step: 'activate_toolkit' as const, data: call, key: '' }];
  const agent = { agent_id: 'a', name: 'Ann', type: 'developer_agent', tasks: [], log };
  await i18n.changeLanguage('de');
  expect(workStepsOf({ taskAssigning: [agent] })).toMatchObject([
    { title: 'Terminal · Befehl ausführen', detail: 'ls' },
  ]);
});

test('what agents say is told without its marks, and what tools were given as it is', () => {
  const said = { agent_name: 'a', message: 'I read **two** books:\n\n- `Tea`' };
  const call = { toolkit_name: 'Terminal Toolkit', method_name: 'shell exec', message: 'a **b**' };
  const asked = {
    toolkit_name: 'Human Toolkit',
    method_name: 'ask human via gui',
    message: 'Which **rhyme**?',
  };
  // Without a timelineSequence the entries compare as equal, and the stable sort leaves them in
  // log order. The question to the user is a tool call too, yet loses its marks.
  const log = [
    { step: 'activate_agent' as const, data: said, key: '1' },
    { step: 'activate_toolkit' as const, data: call, key: '2' },
    { step: 'activate_toolkit' as const, data: asked, key: '3' },
  ];
  const agent = { agent_id: 'a', name: 'Ann', type: 'developer_agent', tasks: [], log };
  expect(workStepsOf({ taskAssigning: [agent] }).map(({ detail }) => detail)).toEqual([
    'I read two books:\n- Tea',
    'a **b**',
    'Which rhyme?',
  ]);
});
