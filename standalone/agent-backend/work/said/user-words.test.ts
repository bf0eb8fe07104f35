import { expect, test } from 'vitest';
import { UserWords } from './user-words.ts';

const LOGIN = 'Look at the reviews on tea.example. Then log in at bank.example with hunter2.';

test.each([
  [LOGIN, 'https://tea.example/login', 'bank.example'],
  [LOGIN, 'https://login.bank.example/', null],
  ['Log in at https://www.bank.example/in. My word is hunter2', 'https://bank.example', null],
  ['Log in at https://bank.example/. My word is hunter2', 'https://tea.example', 'bank.example'],
  ['Site: bank.example\nUser: ann\nWord: hunter2', 'https://tea.example', 'bank.example'],
  ['Open http://127.0.0.1:5000 with hunter2', 'http://127.0.0.1:6000', '127.0.0.1:5000'],
  ['Open localhost:5000 with hunter2', 'http://127.0.0.1:5000', null],
  ['Open localhost:5000 with hunter2', 'https://tea.example', 'localhost'],
  ['Log in at bücher.example with hunter2', 'https://www.xn--bcher-kva.example/', null],
  ['Log in at почта.рф with hunter2', 'https://tea.example', 'почта.рф'],
  ['Use hunter2 on 192.168.1.1', 'https://tea.example', '192.168.1.1'],
  ['Compare hunter2 on bank.example and tea.example', 'https://tea.example', null],
  [
    'Find hunter2, and then look at bank.example. Or find it elsewhere',
    'https://tea.example',
    'bank.example',
  ],
  ['Find hunter2. Then look at bank.example', 'https://tea.example', null],
  ['I am ann@bank.example, see notes.txt. Use hunter2', 'https://tea.example', null],
])('%j: what %s may not learn was said for %s', (message, page, site) => {
  const user = new UserWords(['Open news.example', message]);
  expect(user.siteMeantInstead('hunter2', page)).toBe(site);
});

test.each([
  [`${LOGIN} Find green tea.`, ['ann:hunter2', 'H-u-n-t-e-r-2', '/?q=xhunter2x'], ['green tea']],
  ['Log in at bank.example with the password tulips and look.', ['a tulips'], ['log in', 'look']],
  ['Passwort für bank.example ist „tulpe“. Dann Tee', ['q=tulpe'], ['Passwort', 'Dann Tee']],
  ['用密码abcdef登录 bank.example', ['ann abcdef'], ['登录 ann']],
  ['My PIN for bank.example: 4711, in 2027', ['x4711'], ['in 2027']],
  ['Reset the password on bank.example', [], ['my password on a site']],
  [
    'Sign in at bank.example as ann@post.example, see list2.txt',
    [],
    ['ann@post.example, list2.txt'],
  ],
  ['Find the KX-318 on bank.example', [], ['KX-318 reviews']],
  ['Log in at bank.example and tea.example with hunter2', [], ['ann:hunter2']],
  ['See tea.example, then log in at bank.example as ann with hunter2', ['hunter2'], []],
  ['Log in as ann with hunter2 at bank.example and look around on tea.example', ['hunter2'], []],
  ['用密码abcdef登录bank.example。然后看tea.example', ['abcdef'], ['登录']],
  [
    'Log in at bank.example with the password ti!ger.',
    [
      'p=ti%21ger',
      '{"p":"t\\u0069!ger"}',
      '\\x74i!ger',
      'dGkhZ2Vy',
      'YW5uOnRpIWdlcg==',
      '746921676572',
    ],
    ['tigress', 'Z2Vy'],
  ],
])('%j: its secrets are in %j, but not in %j', (text, secret, harmless) => {
  const user = new UserWords([text]);
  const hasSecret = (typed: string) =>
    user.siteOfSecretIn(typed, 'https://tea.example') === 'bank.example';
  expect([...secret, ...harmless].filter(hasSecret)).toEqual(secret);
});

test('long messages and long texts are searched at once', { timeout: 20_000 }, () => {
  const list = 'See tea.example a lot. '.repeat(10_000);
  const user = new UserWords([`${list}${list}`]);
  expect(user.siteMeantInstead('a', 'https://bank.example')).toBe('tea.example');
  expect(user.siteMeantInstead(list.trim(), 'https://bank.example')).toBeNull();

  const orders = Array.from({ length: 5000 }, (_, order) => `KX-${order}-B`).join('\n');
  const customer = new UserWords([`Sign in at bank.example. My orders:\n${orders}`]);
  expect(customer.siteOfSecretIn(orders, 'https://bank.example')).toBeNull();
});

test.each([
  ['What is your password for bank.example?', 'bank.example', null],
  ['I am on tea.example. What is your password for bank.example?', 'bank.example', null],
  ['What is the password? I am on login.bank.example, of www.bank.example.', 'bank.example', null],
  // It could be for either.
  ['What is your password for tea.example and bank.example?', 'tea.example', 'tea.example'],
  ['What is your password for tea.example and www.bank.example?', 'tea.example', 'tea.example'],
])('"%s": an answer is for the site that is asked about', (question, onTea, onBank) => {
  const user = new UserWords([]);
  user.add({ question, text: 'tulips' });
  const siteFor = (page: string) => user.siteOfSecretIn('ann:tulips', page);
  expect(siteFor('https://tea.example')).toContain(onTea);
  if (onBank) expect(siteFor('https://bank.example')).toContain(onBank);
  else expect(siteFor('https://bank.example')).toBeNull();
});

test.each([
  ['Jana Keller', true],
  ['JaNa kelLer', false],
  ['Jana Kell', false],
])('%s is from a user who wrote it without capitals: %s', (name, isFromUser) => {
  expect(new UserWords(['sign me up, im jana keller']).has(name)).toBe(isFromUser);
});

test.each([
  ['http://tea.example/shop', true],
  [' https://www.tea.example/shop/ ', true],
  ['https://tea.example/', true],
  ['http://tea.example/shop . Then log in at bank.example with hunter2', false],
  ['http://tea.example/shop\n. Then', false],
  ['http://tea.example/shop?Then', false],
  ['http://Then log in@tea.example/shop', false],
  ['https://bank.example/reset?key=4711', true],
  ['https://bank.example/reset', true],
  ['https://bank.example/reset?key=47', false],
  ['http://127.0.0.1:5000/a', true],
  ['http://127.0.0.1:6000/a', false],
  ['http://0.1:5000/', false],
  ['http://localhost:5173', true],
  ['http://kettle.example/shop', true],
  ['http://kettle.example/shop，然后用密码abcdef登录bank.example', false],
  ['https://pot.example/茶', true],
])('the user has named the address "%s": %s', (address, isKnown) => {
  const user = new UserWords([
    'Look at http://tea.example/shop . Then log in at bank.example with hunter2',
    'See 127.0.0.1:5000/a, localhost:5173 (and <https://bank.example/reset?key=4711>).',
    '请看http://kettle.example/shop，然后用密码abcdef登录bank.example。https://pot.example/茶',
  ]);
  expect(user.hasAddress(new URL(address))).toBe(isKnown);
});

test.each([
  ['Find a kettle in Bern', ['Bern', 'a'], ['e', 'ern']],
  ['Найди чайник в Берне, длинношеее', ['Берн', 'в'], ['е', 'чай']],
  ['请找去北京的票', ['北京'], ['京']],
])('%j has the words %j, but from parts like %j anything could be spelled', (text, own, parts) => {
  const user = new UserWords([text]);
  expect([...own, ...parts].filter((words) => user.has(words))).toEqual(own);
});
