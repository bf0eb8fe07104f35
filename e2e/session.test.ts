/*
 * Plays whole sessions between a user and a team of agents, in the web application and in the
 * desktop window. Most tests first give the backend a script for the next run, then drive the page
 * through Session and read the requests the backend received. Steps with waitFor stop the script
 * until the user has done something, which fixes the order of events without guessing at times.
 * One long course, writeReport, is shared by two tests that differ in a setting and in a reload at
 * the end.
 */
import type { Page } from '@playwright/test';
import { expect, test as inWindow } from './desktop-application.ts';
import { AT_WORK, Session, scriptNextRun, sentTo } from './session.ts';
import { test } from './web-application.ts';

/**
 * Spread into the steps that create and activate the agent, so that they speak of the same one.
 * Its task id '1' is that of the subtask in the plans below.
 */
const DEVELOPER = {
  agent_id: 'developer',
  agent_name: 'developer_agent',
  process_task_id: '1',
  state: '',
};
const ASK = { agent: 'developer', run_id: '', version: 1 };

test('a user and a team write a report together', async ({ quelix, addresses }) => {
  await quelix.enter();
  await writeReport(quelix.page, addresses.backend);
});

test.describe('with the timeline of the journals', () => {
  // Holds for this group alone; the test of the same name above runs with the usual settings.
  test.use({ settings: { eventNativeTimelineEnabled: true } });

  test('a user and a team write a report together', async ({ quelix, addresses }) => {
    await quelix.enter();
    await writeReport(quelix.page, addresses.backend);
    // After the reload the page has nothing in memory, so the course must be built again from what
    // was stored.
    await quelix.page.reload();
    await new Session(quelix.page).expectToSee(/No model was used/);
  });
});

test('an answer can be read while it is written, and stands there once', async ({
  quelix,
  addresses,
}) => {
  await quelix.enter();
  // The three pieces of the answer carry the same id. 'Tea is' and ' a drink' make up the text
  // that is seen first, and the end step replaces it with the full sentence.
  const message_id = 'answer';
  await scriptNextRun(addresses.backend, [
    { step: 'confirmed', data: { question: 'What is tea?' } },
    ...AT_WORK,
    { event: { event_type: 'message.created', payload: { message_id, content: 'Tea is' } } },
    { event: { event_type: 'message.delta', payload: { message_id, delta: ' a drink' } } },
    { waitFor: 'skip' },
    { step: 'end', data: { message: 'Tea is a drink made of leaves', message_id } },
  ]);
  const session = new Session(quelix.page);
  await session.begin();
  await session.say('What is tea?');
  await session.expectToSee('Tea is a drink');
  // The run is still held at skip, so the reload happens in the middle of the answer.
  await quelix.page.reload();
  await session.expectToSee('Tea is a drink');
  await session.stop();
  await session.expectToSee('Tea is a drink made of leaves');
  // Both the half and the full sentence hold these words, so a half that was left standing would
  // make the count 2.
  await expect(quelix.page.locator('p', { hasText: 'Tea is a drink' })).toHaveCount(1);
});

test('what the user types while the page loads is in the composer', async ({ quelix }) => {
  await quelix.enter();
  const { page } = quelix;
  let load = () => {};
  const typed = new Promise<void>((resolve) => {
    load = resolve;
  });
  // Holds back the scripts until load() is called. The function given to a Promise runs at once,
  // so load already is the resolver by then.
  await page.route('**/*.js', (route) => typed.then(() => route.continue()));
  // Waiting for the load event, as reload does by default, would never end while the scripts are
  // held back.
  await page.reload({ waitUntil: 'commit' });
  // Keys pressed before the page is ready to keep them would be lost. This has to come about while
  // the scripts are still held.
  await page.waitForFunction('globalThis.takeEarlyText');
  await page.keyboard.type('Brew teaa');
  // 'Brew teaa' less one letter is 'Brew tea', so a key that edits has to be kept as well as
  // letters.
  await page.keyboard.press('Backspace');
  load();
  await new Session(page).expectDraft('Brew tea');
});

inWindow('a task outlasts reloads, and goes on after a restart', async ({ quelix }) => {
  await quelix.start();
  await quelix.enter();
  // The pattern ends after /chat, so messages to a run that already exists are not counted.
  const starts = async () => sentTo(await quelix.backend(), /^POST \/chat$/);
  // The plan comes three seconds after the confirmation, which leaves room for the first reload
  // before there is a plan. The second reload falls into the wait for skip, when the agent is at
  // work.
  await scriptNextRun(await quelix.backend(), [
    { step: 'confirmed', data: { question: 'Write a report on tea' } },
    {
      step: 'to_sub_tasks',
      data: { sub_tasks: [{ id: '1', content: 'Read about tea' }], summary_task: 'Tea|A report' },
      afterMs: 3000,
    },
    { waitFor: 'start' },
    { step: 'create_agent', data: { ...DEVELOPER, tools: [] } },
    { step: 'activate_agent', data: { ...DEVELOPER, message: 'I look for books on tea.' } },
    { waitFor: 'skip' },
  ]);
  const session = new Session(quelix.page);
  await session.begin();
  await session.workWithTeam();
  await session.attach('kinds.txt');
  await session.say('Write a report on tea');
  await expect.poll(starts).toHaveLength(1);
  expect((await starts())[0]?.body.attaches).toEqual([expect.stringMatching(/./)]);
  await quelix.page.reload();
  await session.expectPlan('Read about tea');
  await session.startPlan();
  await session.expectToSee('I look for books on tea.');
  await quelix.page.reload();
  await session.expectAtWork();

  await quelix.quit();
  await quelix.start();
  // The backend was started anew, so it is asked for again and gets a script for the run that is
  // taken up.
  await scriptNextRun(await quelix.backend(), [
    { step: 'confirmed', data: { question: 'Write a report on tea' } },
    { step: 'end', data: { message: 'The report is written.' } },
  ]);
  // The restart brings another page, and the former Session belongs to the old one.
  const reopened = new Session(quelix.page);
  await reopened.takeUpAgain();
  await reopened.expectToSee('The report is written.');
  expect(await starts()).toHaveLength(1);
});

inWindow(
  'a question that was cut off is asked anew, without a reload',
  { tag: '@shared-window' },
  async ({ running: quelix }) => {
    await quelix.enterAfterOthers();
    const session = new Session(quelix.page);
    await session.begin();
    await session.say('Run `hostname`');
    await session.expectToSee('Run this command?');
    // The backend goes away while the command awaits approval. The page stays as it is, and has to
    // show the question again once the task is taken up.
    await quelix.page.evaluate(() => window.desktopApi.restartBackend());
    await session.takeUpAgain();
    await session.approve();
    await session.expectToSee(/No model was used/);
  },
);

/**
 * Leads one report from the plan to a follow-up: the plan is changed and started, three questions
 * are answered, a failed approval is repeated, and the run is paused, resumed and stopped. The
 * script stops at each of these points, so the calls on the session must keep the order of its
 * waitFor steps. It expects a user who has entered and a backend with no other script waiting.
 */
async function writeReport(page: Page, backend: string): Promise<void> {
  const session = new Session(page);
  await scriptNextRun(backend, [
    { step: 'confirmed', data: { question: 'Write a report on tea' } },
    {
      step: 'to_sub_tasks',
      data: {
        sub_tasks: [{ id: '1', content: 'Read about tea' }],
        summary_task: 'Report on tea|A short report',
      },
    },
    { waitFor: 'start' },
    { step: 'create_agent', data: { ...DEVELOPER, tools: ['Terminal Toolkit'] } },
    {
      step: 'assign_task',
      data: {
        assignee_id: 'developer',
        task_id: '1',
        content: 'Read about green tea',
        state: 'running',
        failure_count: 0,
      },
    },
    { step: 'activate_agent', data: { ...DEVELOPER, message: 'I look for books on tea.' } },
    {
      step: 'ask',
      data: {
        ...ASK,
        interaction_id: 'length',
        interaction_type: 'question',
        question: 'How long should it be?',
      },
    },
    { waitFor: 'human-reply' },
    {
      step: 'ask',
      data: {
        ...ASK,
        interaction_id: 'kind',
        interaction_type: 'choice',
        question: 'Which kind?',
        options: [{ id: 'black', label: 'Black tea' }],
      },
    },
    { waitFor: 'human-reply' },
    {
      step: 'ask',
      data: {
        ...ASK,
        interaction_id: 'order',
        interaction_type: 'approval',
        question: 'May I order a book?',
        allowed_scopes: ['once', 'space'],
      },
    },
    { waitFor: 'human-reply' },
    { waitFor: 'resume' },
    { step: 'activate_agent', data: { ...DEVELOPER, message: 'I write the report.' } },
    { waitFor: 'skip' },
    { step: 'end', data: { message: 'The report is not written yet.' } },
  ]);

  await session.begin();
  await session.workWithTeam();
  await session.attach('kinds.txt');
  await session.say('Write a report on tea');
  await session.expectPlan('Read about tea');
  await session.expectPlanToBeReadableAtDoubleSize();
  // The first request names the project and the run, from which the paths below are built.
  const [start] = await sentTo(backend, /^POST \/chat$/);
  expect(start?.body.attaches).toEqual([expect.stringMatching(/./)]);
  const { project_id: projectId, run_id: runId } = start?.body ?? {};
  await session.changeStep(1, 'Read about green tea');
  await session.startPlan();
  await session.expectToSee('I look for books on tea.');

  await session.expectToSee('How long should it be?');
  await session.say('One page');
  await session.choose('Black tea');
  await session.expectToSee('May I order a book?');
  const order = `/runs/${runId}/interactions/order/decisions`;
  const fault = { path: order, status: 500, body: { detail: 'The shop is closed' } };
  // Has to be set before the approval. It makes the backend answer 500 to the decision, whose
  // detail the page shows; the second approval goes through.
  await fetch(`${backend}/__control/faults`, { method: 'POST', body: JSON.stringify(fault) });
  await session.approve();
  await session.expectToSee('The shop is closed');
  await session.approve();
  const decisions = new RegExp(`^POST ${order}$`);
  // Both attempts count, the failed one too.
  await expect.poll(() => sentTo(backend, decisions)).toHaveLength(2);
  // The question also allowed a decision for the whole space; a plain approval must take the
  // narrower scope.
  expect((await sentTo(backend, decisions))[0]?.body).toMatchObject({
    decision: { decision: 'approved', scope: 'once' },
  });

  await session.pause();
  // The script waits for this after the last answer, so the next text shows that resuming reached
  // the run.
  await session.resume();
  await session.expectToSee('I write the report.');

  await session.say('Run `echo green > tea.txt`');
  // A message during a run isn't sent as a new chat but joins the queue of its project. The poll
  // makes sure it is there before the run is stopped.
  const queue = new RegExp(`^POST /projects/${projectId}/follow-ups$`);
  await expect.poll(() => sentTo(backend, queue)).toHaveLength(1);
  await session.stop();
  // The script served the first run alone. The follow-up does what its text says, and needs both
  // its plan started and its command approved.
  await session.startPlan();
  await session.reopen('Report on tea');
  await session.expectToSee('echo green > tea.txt');
  await session.approve();
  await session.expectToSee(/No model was used/);
  await session.expectToSee('tea.txt');
}
