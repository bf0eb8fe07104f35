/*
 * Sets up models and a remote agent through the settings pages, then puts them to use in sessions.
 * One model server plays the models for all the tests here: `models.play` takes a name and a list
 * of replies, and gives the address that a test types into the settings. Some replies are ready
 * and others are made from what was sent, so the words on the page show which of them was reached.
 * `startRemoteAgents` plays the service behind the sub-agents on a port of its own.
 */
import { createServer } from 'node:http';
import { json } from 'node:stream/consumers';
import { listenOnLoopback } from '#loopback/listen.ts';
import type { Conversation } from '../standalone/agent-backend/trial-tasks/model/conversation.ts';
import {
  type ModelServer,
  startModelServer,
} from '../standalone/agent-backend/trial-tasks/model/model-server.ts';
import { call, refused, say } from '../standalone/agent-backend/trial-tasks/model/recording.ts';
import { expect, test as inWindow } from './desktop-application.ts';
import { ModelSettings } from './model-settings.ts';
import { Session, sentTo } from './session.ts';
import { test } from './web-application.ts';

let models: ModelServer;
test.beforeAll(async () => {
  models = await startModelServer();
});
test.afterAll(() => models.close());

/** Calls the tool that it is tried out with, and answers everything else. */
const answering = (text: string) => (sent: Conversation) =>
  sent.tools.includes('report_ready') ? call('report_ready', { word: 'ready' }) : say(text);

inWindow(
  'a task that lacks a model leads to one on this computer',
  { tag: '@shared-window' },
  async ({ running: quelix }) => {
    const endpoint = models.play('kitchen', [answering('Green, then black.')]);
    await quelix.enterAfterOthers();
    const session = new Session(quelix.page);
    await session.begin();
    await session.say('Which tea comes first?');
    await session.expectToSee(/This needs a model/);
    await quelix.page.getByRole('button', { name: 'Select a model' }).click();

    // The button in the session has led here, so the page is only checked and not opened again.
    const settings = new ModelSettings(quelix.page);
    await settings.expectOpen('Models');
    await settings.chooseLocalModel(endpoint);
    await settings.choosePanel('Codex Subscription');
    await quelix.page.getByRole('button', { name: 'Login' }).click();
    await settings.expectToSee(
      "Signing in with this subscription isn't set up in this copy of Quelix.",
    );

    // What the task was about waits there.
    await quelix.page.goBack();
    await session.send();
    await session.expectToSee('Green, then black.');
    // The name that `chooseLocalModel` picked from the list has to arrive in the request itself.
    expect(models.requestsTo('kitchen').at(-1)?.model).toBe('recorded');
  },
);

test('a provider and a remote agent are tried out, saved and used', async ({
  quelix,
  addresses,
}) => {
  // The first entry holds two replies: the wrong key is refused, and after that the function tells
  // a try-out from the user's question by the tools that were sent. The second entry puts the
  // tool's result into its sentence, so "the one by the river" becomes "It is the one by the
  // river."
  const apiHost = models.play('provider', [
    [
      refused(401, 'Unknown key sk-wrong'),
      (sent) =>
        sent.tools.includes('report_ready')
          ? call('report_ready', { word: 'ready' })
          : call('ask_remote_agent', { task: 'Find the oldest tea house' }),
    ],
    (sent) => say(`It is ${sent.result}.`),
  ]);
  const remote = await startRemoteAgents();
  await quelix.enter();
  const settings = new ModelSettings(quelix.page);
  await settings.open('Models');
  await settings.choosePanel('OpenAI Compatible');
  // Saved with nothing filled in, to get the complaint and the focus on the field that it is
  // about.
  await settings.save();
  await settings.expectToSee('API Key can not be empty!');
  await settings.expectToBeAt('API Key Setting');
  await settings.fill({
    'API Key Setting': 'sk-wrong',
    'API Host Setting': apiHost,
    'Model Type Setting': 'oolong',
  });
  await settings.save();
  await settings.expectToSee(/refused the key/);
  // Only the key is filled in again, so the host and the model must have outlasted the refusal.
  await settings.fill({ 'API Key Setting': 'sk-right' });
  await settings.save();
  await settings.expectDefault('Custom model / OpenAI Compatible (oolong)');

  await settings.open('Sub Agents');
  await settings.fill({
    'API Key Setting': 'sk-remote',
    'API Host Setting': remote.address,
    'Agent ID': 'scout',
    'Poll Interval (Seconds)': '1',
  });
  // The switch saves the form too: the message comes without a press of Save.
  await quelix.page.getByRole('switch').click();
  await settings.expectToSee('Configuration saved successfully!');

  await settings.leave();
  const session = new Session(quelix.page);
  await session.begin();
  await session.say('Which tea house is the oldest?');
  // The scripted model asks for the remote agent, and the answer comes only once the user has
  // approved that.
  await session.approve();
  await session.expectToSee('It is the one by the river.');
  expect(remote.tasks.at(-1)).toMatchObject({ agent: 'scout', input: 'Find the oldest tea house' });
  // The three keys typed above all begin with these letters, so one check of the history sent to
  // the cloud covers them.
  expect(JSON.stringify(await sentTo(addresses.cloud, /history/))).not.toContain('sk-');
  remote.close();
});

test('a session keeps its model when the default is deleted, and the others can be given one', async ({
  quelix,
}) => {
  const { page } = quelix;
  await quelix.enter();
  const settings = new ModelSettings(page);
  const session = new Session(page);
  // Sets up a provider and holds a session with it. The place goes into the script, the question
  // and the answer, which tells the two sessions apart and gives the name by which one is found
  // again later.
  const begin = async (panel: string, place: string) => {
    await settings.open('Models');
    await settings.choosePanel(panel);
    await settings.fill({
      'API Key Setting': 'sk',
      'API Host Setting': models.play(place, [answering(`Tea from ${place}`), say('More tea')]),
      'Model Type Setting': 'oolong',
    });
    await settings.save();
    await settings.expectDefault(`Custom model / ${panel} (oolong)`);
    await settings.leave();
    await session.begin();
    await session.say(`Ask ${place}`);
    await session.expectToSee(`Tea from ${place}`);
  };
  // The order matters: the provider saved last is the default, so resetting OpenRouter leaves
  // none, while OpenAI Compatible stays set up.
  await begin('OpenAI Compatible', 'Assam');
  await begin('OpenRouter', 'Ceylon');
  await settings.open('Models');
  await settings.choosePanel('OpenRouter');
  await page.getByRole('button', { name: 'Reset' }).click();
  await settings.expectToSee('Reset successfully!');
  await settings.leave();

  const notice = page.getByRole('alert').filter({ hasText: 'Please select a model' });
  await expect(notice).toBeVisible();
  // This session still has its model, so its second message gets the second reply, "More tea",
  // with nothing chosen first.
  await page.getByRole('button', { name: 'Ask Assam' }).click();
  await session.say('And then?');
  await session.expectToSee('More tea');
  await session.begin();
  await expect(notice).toBeVisible();
  await page.getByRole('button', { name: 'Model: Select Default Model' }).click();
  await page.getByRole('menuitem', { name: 'Custom model' }).click();
  await page.getByRole('menuitemradio', { name: 'OpenAI Compatible' }).click();
  await expect(notice).toBeHidden();
  // A new conversation starts the script again: the reply is "Tea from Assam", not "More tea".
  await session.say('Ask Assam again');
  await session.expectToSee('Tea from Assam');
});

/** A stand-in of the outside service with agents of its own. */
async function startRemoteAgents() {
  const tasks: unknown[] = [];
  const server = createServer(async (request, response) => {
    if (request.headers['x-goog-api-key'] !== 'sk-remote') return response.writeHead(401).end('{}');
    // Only the request that hands over a task has exactly this path. Polling for the result adds
    // nothing to the list.
    if (request.url === '/interactions') tasks.push(await json(request));
    const outputs = [{ type: 'text', text: 'the one by the river' }];
    // A new task is still in progress when it is answered, so the caller has to ask again with a
    // GET to see it completed. The test sets the poll interval to one second to keep that wait
    // short.
    const status = request.method === 'GET' ? 'completed' : 'in_progress';
    response.end(JSON.stringify({ id: 'one', status, outputs }));
  });
  const port = await listenOnLoopback(server);
  const address = `http://127.0.0.1:${port}`;
  return { address, tasks, close: () => server.close() };
}
