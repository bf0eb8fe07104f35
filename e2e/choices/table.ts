/*
 * Describes the choices that the tests play, each as a recipe: how to get there, how to choose,
 * how to see whether it counts, and which requests save it. A test calls open, then choose, and
 * after a reload reopen if there is one, before it looks at control and chosen. The helpers at the
 * end prepare what a new user lacks, such as a model or an automation, by calling the cloud
 * directly with the page's own token. Each choice has to differ from the state that open leaves
 * behind, or chosen would prove nothing.
 */
import type { Locator, Page } from '@playwright/test';
import { ModelSettings } from '../model-settings.ts';
import { Session } from '../session.ts';
import { SettingsScreen } from '../settings-screen.ts';
import { SpaceProfile } from '../space-profile.ts';
import type { Addresses } from '../web-application.ts';

/** Something that a user can choose. The page shows it again after a reload. */
export interface Choice {
  /** The addresses of the requests that save it. */
  savedAt: RegExp;
  /** Leads a new user there. */
  open(page: Page, addresses: Addresses): Promise<void>;
  /** Leads there after a reload that doesn't. */
  reopen?(page: Page): Promise<void>;
  /**
   * Expects the page as open or reopen has left it, and makes the change just once.
   */
  choose(page: Page): Promise<void>;
  /** Shows what counts, whatever it is. */
  control(page: Page): Locator;
  /** Is there if it counts. */
  chosen(page: Page): Locator;
  /** Says that it doesn't count yet, where the page leaves it to the user to save it again. */
  unsaved?(page: Page): Locator;
}

/**
 * Builds a choice that flips a switch in the settings. Chosen is the opposite of the first state:
 * a switch that is off at first counts when checked, and one with isOnAtFirst when unchecked. A
 * wrong isOnAtFirst makes chosen match before anything is clicked.
 */
const settingsSwitch = (
  section: string,
  name: string,
  savedAt: RegExp,
  isOnAtFirst = false,
): Choice => ({
  savedAt,
  async open(page) {
    const screen = new SettingsScreen(page);
    await screen.open();
    await screen.openSection(section);
  },
  choose: (page) => page.getByRole('switch', { name }).click(),
  control: (page) => page.getByRole('switch', { name }),
  chosen: (page) => page.getByRole('switch', { name, checked: !isOnAtFirst }),
});

/**
 * Starts a session and gives it something to do, so that there is a project to which choices and
 * automations can belong.
 */
async function beginSession(page: Page): Promise<void> {
  const session = new Session(page);
  await session.begin();
  await session.runCommand('hostname');
}

/**
 * The text may stand in several places, and Playwright refuses to judge a locator with more than
 * one match.
 */
const unsavedProfile = (page: Page) => page.getByText('Needs attention').first();

const openAutomations = (page: Page) => page.getByRole('button', { name: /^Automations/ }).click();

/**
 * Serves as reopen too, since a reload doesn't lead back to the connectors.
 */
async function openConnectors(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Home' }).first().click();
  const sections = page.getByRole('navigation', { name: 'Home' });
  await sections.getByRole('button', { name: 'Connectors' }).click();
}

/**
 * One button names both the model and the effort, so it is the control for either choice. The
 * pattern leaves both values open and thus matches before and after the change.
 */
export const modelMenu = (page: Page) =>
  page.getByRole('button', { name: /^Model: .*Thinking effort/ });

async function chooseHighEffort(page: Page): Promise<void> {
  await modelMenu(page).click();
  await page.getByRole('menuitemradio', { name: 'High', exact: true }).click();
}

const shownHighEffort = (page: Page) => page.getByRole('button', { name: /Thinking effort: High/ });

export const CHOICES = {
  "a session's model": {
    savedAt: /\/spaces\/[^/]+\/projects\/[^/]+$/,
    // The model comes first, because addModel reloads the page. The session then begins on a page
    // that knows the model.
    async open(page, { cloud }) {
      await addModel(page, cloud);
      await beginSession(page);
    },
    async choose(page) {
      await modelMenu(page).click();
      await page.getByRole('menuitem', { name: 'Local model' }).click();
      await page.getByRole('menuitemradio', { name: /Ollama/ }).click();
    },
    control: modelMenu,
    chosen: (page) => page.getByRole('button', { name: /^Model: .*Ollama/ }),
  },
  "a session's effort": {
    savedAt: /\/spaces\/[^/]+\/projects\/[^/]+$/,
    open: beginSession,
    choose: chooseHighEffort,
    control: modelMenu,
    chosen: shownHighEffort,
  },
  'the effort of new sessions': {
    // Only the page needs it.
    savedAt: /^$/,
    // A new user is already at the composer, so there is nowhere to go, just something to wait
    // for.
    open: (page) => modelMenu(page).waitFor(),
    choose: chooseHighEffort,
    control: modelMenu,
    chosen: shownHighEffort,
  },
  'an automation': {
    savedAt: /\/trigger\/\d+\/(de)?activate$/,
    // The session has to come first: addAutomation attaches the automation to the first project
    // that it finds.
    async open(page, { cloud }) {
      await beginSession(page);
      await addAutomation(page, cloud);
      await openAutomations(page);
    },
    reopen: openAutomations,
    choose: (page) => page.getByRole('switch', { name: /^Orders/ }).click(),
    control: (page) => page.getByRole('switch', { name: /^Orders/ }),
    // The new automation is switched on, so the choice is to switch it off.
    chosen: (page) => page.getByRole('switch', { name: /^Orders/, checked: false }),
  },
  'a skill': {
    savedAt: /\/skills\/config\/Tea$/,
    // Adds a skill from a file that exists only in memory. Its header names it "Tea", which is the
    // name in the switch and at the end of the address in savedAt, so the three have to change
    // together. Waiting for the switch makes sure that the upload is over before any request is
    // spoiled.
    async open(page) {
      const screen = new SettingsScreen(page);
      await screen.open();
      await screen.openSection('Skills');
      await page.getByRole('button', { name: 'Add skill' }).first().click();
      const buffer = Buffer.from('---\nname: Tea\ndescription: Makes tea\n---\nBoil water.');
      const file = { name: 'tea.md', mimeType: 'application/octet-stream', buffer };
      await page.locator('input[type=file]').setInputFiles(file);
      await page.getByRole('switch', { name: 'Enable Tea' }).waitFor();
    },
    choose: (page) => page.getByRole('switch', { name: 'Enable Tea' }).click(),
    control: (page) => page.getByRole('switch', { name: 'Enable Tea' }),
    chosen: (page) => page.getByRole('switch', { name: 'Enable Tea', checked: false }),
  },
  'Auto Memory': settingsSwitch('Memory', 'Auto Memory', /\/memory\/scopes\/.*\/settings$/),
  'the use of memory': settingsSwitch(
    'Memory',
    'Use Personal Memory',
    /\/memory\/scopes\/.*\/settings$/,
    true,
  ),
  'Help Improve': {
    ...settingsSwitch('', 'Help Improve Quelix', /\/user\/privacy$/),
    // Replaces the open of the spread above, so it has to stand after it. This switch is on the
    // screen that the settings open with, and no section needs to be chosen.
    open: (page) => new SettingsScreen(page).open(),
  },
  'a sub-agent': {
    savedAt: /\/remote-sub-agent-providers\/\d+$/,
    async open(page, { cloud }) {
      // Added before the settings are opened, and enabled, so that the click switches it off.
      await addSubAgent(page, cloud);
      const screen = new SettingsScreen(page);
      await screen.open();
      await screen.openSection('Sub Agents');
    },
    choose: (page) => page.getByRole('switch', { name: 'Gemini Agents API' }).click(),
    control: (page) => page.getByRole('switch', { name: 'Gemini Agents API' }),
    chosen: (page) => page.getByRole('switch', { name: 'Gemini Agents API', checked: false }),
  },
  'a new model': {
    savedAt: /\/api\/v1\/provider$/,
    async open(page) {
      const answer = { is_valid: true, is_tool_calls: true };
      // Answers the check of the model in place of the server, because the host that is typed in
      // below doesn't exist. Only the saving itself is put to the test.
      await page.route(/\/model\/validate$/, (route) => route.fulfill({ json: answer }));
      await new ModelSettings(page).open('Models');
    },
    async choose(page) {
      const settings = new ModelSettings(page);
      await settings.choosePanel('OpenAI Compatible');
      await settings.fill({
        'API Key Setting': 'sk',
        'API Host Setting': 'https://models.test/v1',
        'Model Type Setting': 'oolong',
      });
      await settings.save();
    },
    // Is there with or without a model, so it shows that the list has been drawn. Only the model's
    // name in brackets, as in "OpenAI Compatible (oolong)", tells that the choice counts.
    control: (page) => page.getByRole('button', { name: /OpenAI Compatible/ }).first(),
    chosen: (page) => page.getByRole('button', { name: /OpenAI Compatible \(oolong\)/ }),
    unsaved: (page) => page.getByText('Failed to save configuration.'),
  },
  'a key for web search': {
    savedAt: /\/api\/v1\/configs(\/\d+)?$/,
    open: openConnectors,
    reopen: openConnectors,
    // Enters the key on the page of the web search and then goes back to the list, since control
    // and chosen look at the rows there.
    async choose(page) {
      await page.getByRole('button', { name: 'Web search', exact: true }).click();
      await page.getByRole('switch', { name: 'Use Querit search' }).click();
      await page.getByRole('textbox', { name: 'Querit API key' }).fill('key');
      await page.getByRole('button', { name: 'Save Changes' }).click();
      await page.getByRole('button', { name: 'Connector', exact: true }).click();
    },
    control: (page) => page.getByRole('row', { name: /Web search/ }),
    // The row exists without a key too. What counts is the word "Connected" further along in its
    // name.
    chosen: (page) => page.getByRole('row', { name: /Web search.* Connected/ }),
  },
  'a new connector': {
    savedAt: /\/api\/v1\/mcp\/import\/remote$/,
    open: openConnectors,
    reopen: openConnectors,
    async choose(page) {
      await page.getByRole('button', { name: 'Add connector' }).first().click();
      await page.getByRole('tab', { name: 'Custom remote' }).click();
      await page.getByLabel('Connector name').fill('Tea');
      await page.getByLabel('Remote MCP URL').fill('http://127.0.0.1:9/mcp');
      await page.getByRole('button', { name: 'Install' }).click();
    },
    // The new connector has no row until it is saved. The row of the web search stands in for it
    // and shows that the list is there, so that a lacking "Tea" means something.
    control: (page) => page.getByRole('row', { name: /Web search/ }),
    // After the installation the page may show the connector itself and not the list, so its
    // heading counts as well as its row.
    chosen: (page) =>
      page
        .getByRole('row', { name: /Tea/ })
        .or(page.getByRole('heading', { name: 'Tea', exact: true })),
  },
  "a Space's approval mode": {
    savedAt: /\/spaces\/[^/]+\/permission-profile$/,
    // Waits for the mode that a new Space has, which also makes sure that "Read only" is a change.
    open: (page) => page.getByRole('button', { name: 'Approval mode: Ask me first' }).waitFor(),
    async choose(page) {
      await page.getByRole('button', { name: 'Approval mode' }).click();
      await page.getByRole('menuitemradio', { name: 'Read only' }).click();
    },
    // Playwright finds a name by a part of it, so this matches whichever mode follows the colon.
    control: (page) => page.getByRole('button', { name: 'Approval mode: ' }),
    chosen: (page) => page.getByRole('button', { name: 'Approval mode: Read only' }),
  },
  "a Space's name for its profile": {
    savedAt: /\/spaces\/[^/]+\/workspace-configuration$/,
    open: (page) => new SpaceProfile(page).open(),
    choose: (page) => new SpaceProfile(page).rename('Kitchen'),
    control: (page) => page.getByRole('textbox', { name: 'Profile name' }).first(),
    // The selector reads the value attribute, not what is typed. It therefore relies on the page
    // writing the current name into the attribute.
    chosen: (page) => page.locator('input[value=Kitchen]'),
    unsaved: unsavedProfile,
  },
  "a Space's approval mode there": {
    savedAt: /\/spaces\/[^/]+\/workspace-configuration$/,
    open: (page) => new SpaceProfile(page).open(),
    // Saved at the same address as the profile's name, which makes the two a pair that could
    // overwrite each other from two tabs.
    choose: (page) => new SpaceProfile(page).chooseApprovalMode('Full access'),
    control: (page) => page.getByRole('combobox', { name: 'Approval mode' }),
    // The box is there with any mode, so its text decides.
    chosen: (page) =>
      page.getByRole('combobox', { name: 'Approval mode' }).filter({ hasText: 'Full access' }),
    unsaved: unsavedProfile,
  },
} satisfies Record<string, Choice>;

/**
 * Saves a local model for the user behind the page's back. The reload at the end lets the page
 * find it.
 */
async function addModel(page: Page, cloud: string): Promise<void> {
  await ask(page, `${cloud}/api/v1/provider`, {
    provider_name: 'ollama',
    api_key: '',
    endpoint_url: 'http://127.0.0.1:11434/v1',
    model_type: 'qwen3',
    is_valid: 2,
    encrypted_config: { model_platform: 'ollama', model_type: 'qwen3' },
  });
  await page.reload();
}

async function addSubAgent(page: Page, cloud: string): Promise<void> {
  await ask(page, `${cloud}/api/v1/remote-sub-agent-providers`, {
    provider_name: 'gemini_agents',
    enabled: true,
    api_key: 'secret',
    endpoint_url: 'https://agents.test',
    agent_name: 'scout',
    model_name: '',
    config: { max_wall_time_seconds: 600, poll_interval_seconds: 5 },
  });
}

/**
 * Needs a Space with at least one project. Both are the first in their lists, which is enough for
 * a new user with a single session. With an empty list, taking the id from it throws.
 */
async function addAutomation(page: Page, cloud: string): Promise<void> {
  const [{ id: spaceId }] = await ask(page, `${cloud}/api/v1/spaces`);
  const [{ id: projectId }] = await ask(page, `${cloud}/api/v1/spaces/${spaceId}/projects`);
  await ask(page, `${cloud}/api/v1/trigger/`, {
    name: 'Orders',
    description: '',
    trigger_type: 'webhook',
    webhook_method: 'POST',
    listener_type: 'workforce',
    space_id: spaceId,
    project_id: projectId,
    task_prompt: 'Pack the order',
  });
}

/** As the user of the page. */
async function ask(page: Page, address: string, body?: object) {
  // The token lies in the page's local storage, so the page must be loaded and the user signed in.
  // Otherwise the parsing fails here.
  const token = await page.evaluate(
    () => JSON.parse(localStorage.getItem('auth-storage') ?? '').state.token,
  );
  // Sent by the test process, not by the page, so routes set on the page or its context don't
  // affect it. With a body it is a POST. Without one it is a GET, and stringify gives undefined,
  // which sends no body.
  const answer = await fetch(address, {
    method: body ? 'POST' : 'GET',
    headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  });
  // A failed preparation stops the test with the server's own words, before it could be mistaken
  // for a lost choice.
  if (!answer.ok) throw new Error(await answer.text());
  return answer.json();
}
