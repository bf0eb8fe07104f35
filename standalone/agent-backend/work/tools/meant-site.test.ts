/*
 * Checks for which site a user's words were meant when some page is about to get them. Each row
 * holds a message, the page and the expected site, where null means that nothing speaks against
 * this page.
 */
import { expect, test } from 'vitest';
import { siteMeantInstead } from './meant-site.ts';

const LOGIN = 'Look at the reviews on tea.example. Then log in at bank.example with hunter2.';

// Only the sentence with hunter2 counts, or else the last site before it. The last row names no
// site, because a mail address and a file name don't count.
test.each([
  [LOGIN, 'https://tea.example/login', 'bank.example'],
  [LOGIN, 'https://login.bank.example/', null],
  ['Log in at https://www.bank.example/in. My word is hunter2', 'https://bank.example', null],
  ['Log in at https://bank.example/. My word is hunter2', 'https://tea.example', 'bank.example'],
  ['Site: bank.example\nUser: ann\nWord: hunter2', 'https://tea.example', 'bank.example'],
  ['Open http://127.0.0.1:5000 with hunter2', 'http://127.0.0.1:6000', '127.0.0.1:5000'],
  ['Compare hunter2 on bank.example and tea.example', 'https://tea.example', null],
  [
    'Find hunter2, and then look at bank.example. Or find it elsewhere',
    'https://tea.example',
    'bank.example',
  ],
  ['Find hunter2. Then look at bank.example', 'https://tea.example', null],
  ['I am ann@bank.example, see notes.txt. Use hunter2', 'https://tea.example', null],
])('%j: what %s may not learn was said for %s', (message, page, site) => {
  expect(siteMeantInstead(['Open news.example', message], 'hunter2', page)).toBe(site);
});
