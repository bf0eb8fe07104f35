/*
 * Runs the desktop application against a loopback server that plays the proxy and notes what it is
 * asked for. The settings screen turns down two unusable addresses, then saves a good one, which a
 * restart applies. After that the page, a preview view and a command of an agent ask for names
 * under example.test, and the test polls until the proxy has heard of them.
 */
import { createServer } from 'node:http';
import { listenOnLoopback } from '#loopback/listen.ts';
import { expect, test } from './desktop-application.ts';
import { FirstRun } from './first-run.ts';
import { Session } from './session.ts';
import { SettingsScreen } from './settings-screen.ts';

test('after a restart everything that leaves this computer takes the saved proxy', async ({
  quelix,
}) => {
  const asked: string[] = [];
  const proxy = createServer(({ url = '' }, response) => {
    asked.push(url);
    response.end('From afar');
  });
  // An https request reaches a proxy as CONNECT with host and port, which Node reports here and
  // not to the handler above. The name is noted by then, so a refusal is enough.
  proxy.on('connect', ({ url = '' }, client) => {
    asked.push(url);
    client.end('HTTP/1.1 502 Bad Gateway\r\n\r\n');
  });
  const port = await listenOnLoopback(proxy);
  const address = `127.0.0.1:${port}`;

  await quelix.start();
  await quelix.enter();
  const screen = new SettingsScreen(quelix.page);
  await screen.open();
  await screen.fill('Network Proxy', address);
  await screen.press('Save');
  await screen.expectNotice('Invalid proxy URL');
  await screen.fill('Network Proxy', `http://${address}/proxy.pac`);
  await screen.press('Save');
  await screen.expectNotice('This is the address of a proxy script');
  // Blanks around the address and a scheme in capitals must not stand in the way of saving.
  await screen.fill('Network Proxy', ` HTTP://${address} `);
  await screen.press('Save');
  await quelix.restartBy(() => screen.press('Restart to Apply'));

  const { page } = quelix;
  await new FirstRun(page).expectOver();
  await page.evaluate(() => {
    const ask = (url: string) => fetch(url).catch(() => {});
    void ask('https://page.example.test/');
    void ask('https://host.example.test/v1/models');
    const place = document.body.appendChild(document.createElement('div'));
    desktopApi.openPreviewView(place, 'http://view.example.test/');
  });
  const session = new Session(page);
  await session.say('Run `curl -s http://agent.example.test/`');
  await session.approve();
  await session.expectToSee('From afar');
  for (const name of ['page', 'host', 'view', 'agent']) {
    await expect.poll(() => asked.join(' ')).toContain(`${name}.example.test`);
  }
  // Checked after the polls, when traffic has surely gone through the proxy: calls to this
  // computer itself must have passed it by.
  expect(asked.filter((url) => /localhost|127\.0\.0\.1/.test(url))).toEqual([]);
  proxy.close();
});
