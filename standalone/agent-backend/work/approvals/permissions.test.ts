import { execFile } from 'node:child_process';
import { tmpdir } from 'node:os';
import { setImmediate } from 'node:timers/promises';
import { promisify } from 'node:util';
import { expect, test, vi } from 'vitest';
import type { Ask } from '#api/run-stream.ts';
import type { Answer, Run } from '../../runs/run.ts';
import type { Approval, ApprovalKind } from '../tools/tool.ts';
import { type Allowed, Permissions, PROFILES } from './permissions.ts';

function openPermissions(profile: Allowed['profile'], remotePolicy?: string, scope = 'once') {
  const ask = vi.fn(async (_question: object) => ({ decision: { decision: 'approved', scope } }));
  const permissions = new Permissions({ ask } as unknown as Run, { profile, remotePolicy });
  const obtain = (approval: Partial<Approval>) =>
    permissions.obtain({ ...about, ...approval }, { agent: 'a' });
  return { ask, obtain };
}
const SITE = 'https://tea.example/';
const about = { kind: 'act', title: '', question: 'May I?', target: SITE, key: 'a' } as const;

async function outcomeOf(
  approval: Partial<Approval>,
  ...space: Parameters<typeof openPermissions>
) {
  const { ask, obtain } = openPermissions(...space);
  return obtain(approval).then(
    () => (ask.mock.calls.length > 0 ? 'asked' : 'free'),
    () => 'refused',
  );
}

test.each<[ApprovalKind, ...string[]]>([
  ['tell', 'asked', 'asked', 'asked', 'asked', 'free'],
  ['write', 'refused', 'asked', 'free', 'free', 'free'],
  ['step', 'refused', 'asked', 'asked', 'free', 'free'],
  ['act', 'refused', 'asked', 'asked', 'asked', 'free'],
  ['keep', 'refused', 'asked', 'asked', 'asked', 'asked'],
  ['misdirect', 'asked', 'asked', 'asked', 'asked', 'asked'],
])(
  '"%s", from the strictest setting to the freest: %s, %s, %s, %s, %s',
  async (kind, ...expected) => {
    expect(await Promise.all(PROFILES.map((profile) => outcomeOf({ kind }, profile)))).toEqual(
      expected,
    );
  },
);

test.each([
  ['allow', 'free'],
  ['prompt', 'asked'],
  ['deny', 'refused'],
])('remotes that a Space sets to "%s" are %s, even with full access', async (policy, expected) => {
  expect(await outcomeOf({ reachesRemote: true }, 'full_access', policy)).toBe(expected);
});

test('the user is asked once about an action, whatever it consists of', async () => {
  const send = { kind: 'act', question: 'Send?', details: 'lemon5', key: 'send' } as const;
  const parts: Approval[] = [
    { ...about, kind: 'tell', question: 'Open tea.example?', key: 'tea', isAboutOther: true },
    { ...about, kind: 'misdirect', question: 'Tell a secret?', details: 'lemon5', key: 'secret' },
  ];
  expect(await outcomeOf({ kind: 'tell', also: [about] }, 'read_only')).toBe('refused');

  const { ask, obtain } = openPermissions('auto_reviewer', undefined, 'run');
  await obtain({ ...send, also: parts });
  expect(ask.mock.lastCall?.[0]).toMatchObject({
    question: 'Tell a secret?\nSend?\nOpen tea.example?\n\nlemon5',
    allowed_scopes: ['once'],
  });
  await obtain({
    ...send,
    also: parts.slice(0, 1).map((part) => ({ ...part, coveredBy: 'send' })),
  });
  expect(ask.mock.lastCall?.[0]).toMatchObject({ question: 'Send?\n\nlemon5' });
});

test('a yes for the task allows nothing that its question left out', async () => {
  const { ask, obtain } = openPermissions('auto_reviewer', undefined, 'run');
  const tell = { ...about, kind: 'tell', question: 'Open tea.example?', key: 'tea' } as const;
  await obtain({ key: 'send', also: [{ ...tell, isAboutOther: true, coveredBy: 'send' }] });
  await obtain({ ...tell, isAboutOther: true });
  expect(ask.mock.lastCall?.[0]).toMatchObject({ question: 'Open tea.example?' });
});

test.each([
  ['run', 2],
  ['once', 3],
])('scope "%s": an action, the same and another are %i questions', async (scope, questions) => {
  const { ask, obtain } = openPermissions('request_approval', 'allow', scope);
  for (const key of ['a', 'a', 'b']) await obtain({ key });
  expect(ask).toHaveBeenCalledTimes(questions);
});

test.each<[string, boolean, Partial<Approval>]>([
  ['another step', false, { key: 'filter', target: 'https://tea.example/list' }],
  [
    'what the site would learn by it',
    true,
    { key: 'sort', also: [{ ...about, kind: 'tell', coveredBy: 'sort' }] },
  ],
  ['a button that may order', true, { kind: 'act', key: 'sort' }],
  ['a step on another site', true, { key: 'sort', target: 'https://coffee.example/' }],
  ['a step of a connector', true, { key: 'sort', isByConnector: true, target: 'Tea' }],
])('after a yes for the task to a step, %s is asked about: %s', async (_, isAsked, next) => {
  const { ask, obtain } = openPermissions('request_approval', undefined, 'run');
  await obtain({ kind: 'step', key: 'sort' });
  expect(ask.mock.lastCall?.[0]).toMatchObject({
    question: 'May I?\nA yes for the task covers choosing, sorting and searching on tea.example.',
    allowed_scopes: ['once', 'run'],
  });
  await obtain({ kind: 'step', ...next });
  expect(ask).toHaveBeenCalledTimes(isAsked ? 2 : 1);
});

test('several agents that need the same site or server wait for a single answer', async () => {
  const { ask, obtain } = openPermissions('request_approval');
  const aboutOther = { kind: 'tell', isAboutOther: true } as const;
  await Promise.all([obtain(aboutOther), obtain(aboutOther)]);
  await obtain(aboutOther);
  expect(ask).toHaveBeenCalledTimes(1);
});

test('who was refused stays refused until the user writes something', async () => {
  const ask = vi.fn(async () => ({ decision: { decision: 'rejected' } }));
  const permissions = new Permissions({ ask } as unknown as Run, { profile: 'auto_reviewer' });
  const tell = { ...about, kind: 'tell', isAboutOther: true } as const;
  const obtain = () => permissions.obtain(tell, { agent: 'a' });
  await expect(obtain()).rejects.toThrow('user refused');
  await expect(obtain()).rejects.toThrow('user refused');
  expect(ask).toHaveBeenCalledTimes(1);
  permissions.forgetRefusals();
  await expect(obtain()).rejects.toThrow('user refused');
  expect(ask).toHaveBeenCalledTimes(2);
});

test('a question shows the marks that would reverse a part of it, and leaves words and emoji alone', async () => {
  const { ask, obtain } = openPermissions('request_approval');
  const joined = 'نامه\u200cها 👩\u200d🍳';
  await obtain({
    question: 'Run this?',
    covers: 'Only \u202eeat.',
    details: `\u202els\u2069 # ${joined}`,
    target: '/tea/\u200fa',
  });
  expect(ask).toHaveBeenCalledWith(
    expect.objectContaining({
      question: `Run this?\nOnly \\u202eeat.\n\n\\u202els\\u2069 # ${joined}`,
      target_resources: ['/tea/\\u200fa'],
    }),
    expect.anything(),
  );
});

test.each([
  [{ covers: 'Only tea.' }, 'Run this?\nOnly tea.\n\ntea', ['once', 'run']],
  [{}, 'Run this?\n\ntea', ['once']],
  [{ question: 'Read a?\n\nb.txt?' }, 'Read a?\\u000a\\u000ab.txt?\n\ntea', ['once']],
])('a question about %o is "%s" with %o', async (given, question, allowed_scopes) => {
  const { ask, obtain } = openPermissions('request_approval');
  await obtain({ question: 'Run this?', details: 'tea', ...given });
  expect(ask).toHaveBeenCalledWith(
    expect.objectContaining({ question, allowed_scopes }),
    expect.anything(),
  );
});

/** Agents whose questions wait until the user answers the one that has waited longest. */
function openTeam() {
  const open = new Map<string, (answer: Answer) => void>();
  const answer = (id: string, given: Answer) => {
    open.get(id)?.(given);
    return open.delete(id);
  };
  let asked = 0;
  const ask = (_question: object, id: string) => {
    asked += 1;
    return new Promise<Answer>((resolve) => open.set(id, resolve));
  };
  const run = { ask, answer } as unknown as Run;
  const permissions = new Permissions(run, { profile: 'request_approval' });
  /** Returns how many of the questions the user has to answer. */
  async function answersTo(approvals: Partial<Approval>[], scope: 'once' | 'run' = 'run') {
    const before = asked;
    const all = approvals.map((one) => permissions.obtain({ ...about, ...one }, { agent: 'a' }));
    let answers = 0;
    for (; open.size > 0; answers++) {
      answer([...open.keys()][0] ?? '', { decision: { decision: 'approved', scope } });
      await setImmediate();
    }
    await Promise.all(all);
    return { asked: asked - before, answers };
  }
  return answersTo;
}

const file = (name: string, ownFile?: Approval['ownFile']) => ({
  ...{ target: `/tea/${name}`, key: `write ${name}`, writesFile: true, ownFile },
});
const command = (text: string) => ({ key: `run ${text}`, command: text, target: '/tea' });

test('an answer for the whole task also counts for agents that wait with the same question', async () => {
  const answersTo = openTeam();
  const date = command('date');
  expect(await answersTo([date, date], 'once')).toEqual({ asked: 2, answers: 2 });
  expect(await answersTo([date, date, file('a.md', 'new'), file('b.md', 'new')])).toEqual({
    asked: 4,
    answers: 2,
  });
  expect(await answersTo([date, file('c.md', 'new')])).toMatchObject({ asked: 0 });
});

test('whoever allows a new file allows what the task makes itself, but not what its commands run', async () => {
  const answersTo = openTeam();
  const asks = async (approval: Partial<Approval>) => (await answersTo([approval], 'once')).asked;
  // A change to one file says nothing about others.
  await answersTo([file('a.md', 'made')]);
  expect(await asks(file('build.sh', 'new'))).toBe(1);
  await answersTo([file('c.md', 'new')]);
  expect(await asks(file('build.sh', 'new'))).toBe(0);
  expect(await asks(file('build.sh', 'made'))).toBe(0);
  expect(await asks(file('letter.md'))).toBe(1);
  await answersTo([command('sh build.sh')]);
  expect(await asks(file('build.sh', 'made'))).toBe(1);
  expect(await asks(file('b.md', 'new'))).toBe(0);
});

test('a yes to a new file that an allowed command runs covers only that file', async () => {
  const answersTo = openTeam();
  const asks = async (approval: Partial<Approval>) => (await answersTo([approval], 'once')).asked;
  await answersTo([command('sh build.sh')]);
  await answersTo([file('build.sh', 'new')]);
  expect(await asks(file('build.sh', 'made'))).toBe(0);
  expect(await asks(file('b.md', 'new'))).toBe(1);
});

test('whoever allows a folder to be read for the task is not asked about each of its files', async () => {
  const answersTo = openTeam();
  const read = (path: string) => ({ key: `read ${path}`, readsPath: path });
  const asks = async (path: string) => (await answersTo([read(path)], 'once')).asked;
  await answersTo([read('/tea')], 'once');
  expect(await asks('/tea/green.md')).toBe(1);
  await answersTo([read('/tea')]);
  expect(await asks('/tea/green.md')).toBe(0);
  expect(await asks('/teapots/green.md')).toBe(1);
});

/** A Space in which the user has allowed what is in the map, with its state. */
function openSpace(allowed = new Map<string, unknown>(), space: Partial<Allowed> = {}) {
  const ask = vi.fn(async (_question: object) => ({
    decision: { decision: 'approved', scope: 'space' },
  }));
  const lastingYeses = {
    has: ({ key, lasting }: Approval) => allowed.has(key) && allowed.get(key) === lasting?.state,
    add: ({ key, lasting }: Approval) => void allowed.set(key, lasting?.state),
    release: vi.fn(),
  };
  const run = { ask } as unknown as Run;
  const permissions = new Permissions(run, {
    ...{ profile: 'request_approval', lastingYeses },
    ...space,
  });
  const obtain = (approval: Partial<Approval>) =>
    permissions.obtain({ ...about, ...approval }, { agent: 'a' });
  return { ask, obtain, permissions, allowed, release: lastingYeses.release };
}

test('what is always allowed passes in later tasks, until its state changes', async () => {
  const { ask, obtain, allowed } = openSpace();
  const build = { ...command('make'), lasting: { appliesTo: 'make', state: {} } };
  await obtain(build);
  const asked = ask.mock.lastCall?.[0] as Partial<Ask>;
  expect(asked.question?.split('\n')).toContain(asked.about_always);
  expect(asked).toMatchObject({
    about_always: expect.stringMatching(/"Always allow" .* approval mode .* package\.json/),
    allowed_scopes: ['once', 'space'],
    rule_matcher: { resource_pattern: 'make' },
  });
  const later = openSpace(allowed);
  await later.obtain(build);
  await later.obtain({ ...build, key: 'a part of it', coveredBy: build.key });
  expect(later.ask).not.toHaveBeenCalled();
  await later.obtain({ ...build, lasting: { ...build.lasting, state: { makefile: 'new' } } });
  expect(later.ask).toHaveBeenCalledTimes(1);
});

test('the settings of the Space count for more than what is always allowed', async () => {
  const pull = { reachesRemote: true, lasting: { appliesTo: 'git pull' } };
  const { allowed } = openSpace(new Map([['a', undefined]]));
  const readOnly = openSpace(allowed, { profile: 'read_only' });
  await expect(readOnly.obtain(pull)).rejects.toThrow('only be read');
  await expect(openSpace(allowed, { remotePolicy: 'deny' }).obtain(pull)).rejects.toThrow('remote');
  const { ask, obtain } = openSpace(allowed, { remotePolicy: 'prompt' });
  await obtain(pull);
  expect(ask.mock.lastCall?.[0]).toMatchObject({ allowed_scopes: ['once'] });
});

test('a question with a part that cannot always be allowed offers no lasting yes', async () => {
  const { ask, obtain, allowed } = openSpace();
  const lasting = { appliesTo: 'tea.example' };
  await obtain({ lasting, also: [{ ...about, key: 'b' }] });
  expect(ask.mock.lastCall?.[0]).toMatchObject({ allowed_scopes: ['once'] });
  // Somebody may send that answer nevertheless.
  expect(allowed.size).toBe(0);
});

test('a command may write what its yes relies on, unless the user takes it back meanwhile', async () => {
  const { permissions, allowed, release } = openSpace(new Map([['a', undefined]]));
  const findWritten = vi.fn(async () => ['result.csv']);
  const done = { ...about, lasting: { appliesTo: '', findWritten } };
  await permissions.noteDone(done);
  expect(release).toHaveBeenCalledExactlyOnceWith(done, ['result.csv']);
  findWritten.mockImplementation(async () => {
    allowed.clear();
    return ['result.csv'];
  });
  await permissions.noteDone(done);
  expect(release).toHaveBeenCalledTimes(1);
});

test('if remotes are denied, Git refuses them to every program', async () => {
  const { variables } = new Permissions({} as Run, {
    profile: 'full_access',
    remotePolicy: 'deny',
  });
  const listing = promisify(execFile)('git', ['ls-remote', tmpdir()], {
    env: { ...process.env, ...variables },
  });
  await expect(listing).rejects.toThrow("transport 'file' not allowed");
});
