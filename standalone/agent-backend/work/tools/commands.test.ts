import { expect, test } from 'vitest';
import { onlyLooks } from './commands.ts';

test.each([
  ['ls -la notes', true],
  ['cat notes.txt | grep tea | wc -l', true],
  ['rm notes.txt', false],
  ['cat a.txt > b.txt', false],
  ['ls; rm notes.txt', false],
  ['ls && rm notes.txt', false],
  ['ls\nrm notes.txt', false],
  ['echo $(rm notes.txt)', false],
  ['echo `rm notes.txt`', false],
  ['ls | xargs rm', false],
  ['cat /etc/passwd', false],
  ['cat ~/.ssh/id_rsa', false],
  ['cat ../secret.txt', false],
  ['grep -f"/etc/passwd" a.txt', false],
  ['cat $HOME/secret.txt', false],
  ['catch notes.txt', false],
])('"%s" only reads: %s', (command, isHarmless) => {
  expect(onlyLooks(command)).toBe(isHarmless);
});
