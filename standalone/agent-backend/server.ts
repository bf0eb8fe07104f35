/*
 * Builds one backend from its parts and returns the HTTP app with two ways to shut down. The
 * stores come first, most of them over one shared `Records`; `createWork` then gets callbacks
 * through which a task reads them when it needs to. A `Conductor` wraps this work in steps before
 * and after each run, and the route tables hand the same objects to HTTP requests. A request
 * passes the access check, then the middleware that welcomes its account, then its route. The
 * forget functions delete across several stores, in an order that keeps what later steps still
 * have to look up.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { DeletedWork } from '#api/session-journals.ts';
import type { AccountId, User } from '#api/user.ts';
import { ownedBy, readEntries } from '#browsers/entries.ts';
import { type BrowserPrograms, LAUNCH_FAILURES } from '#browsers/launch.ts';
import { openPool } from '#browsers/pool.ts';
import { profilesPlace } from '#browsers/snap.mjs';
import { Records } from '#disk/records.ts';
import { addRoutes } from '../http/routes.ts';
import { createService } from '../http/service.ts';
import { say } from '../texts/index.ts';
import { requireAccess } from './access.ts';
import { accountOf, type BackendRoutes, findAccount } from './account.ts';
import { LoginBrowsers } from './browsers/login-browser.ts';
import { cookieRoutes, poolRoutes } from './browsers/routes.ts';
import { installRoutes } from './bundles/install-routes.ts';
import { Proposals } from './bundles/proposals.ts';
import { publishRoutes } from './bundles/publish-routes.ts';
import { CopyLimit } from './changes/copy-limit.ts';
import { findLastReview } from './changes/last-review.ts';
import { changeRoutes } from './changes/routes.ts';
import { WatchedFolders } from './changes/watched-folders.ts';
import { checkRoutes } from './check-settings.ts';
import type { Environment } from './environment.ts';
import { connectorRoutes } from './library/mcp-servers.ts';
import { OwnConnectors } from './library/own-connectors.ts';
import { SkillFolders, type SkillOwner } from './library/skill-folders.ts';
import { skillRoutes } from './library/skill-routes.ts';
import { SkillSwitches } from './library/skill-settings.ts';
import { Skills } from './library/skills.ts';
import { Notes } from './memory/notes.ts';
import { memoryRoutes } from './memory/routes.ts';
import { TaskMemory } from './memory/task-memory.ts';
import { pluginRoutes } from './plugins/routes.ts';
import { Configurations } from './profiles/configurations.ts';
import { ProfileAssets } from './profiles/profile-assets.ts';
import { openProfile } from './profiles/profile-at-work.ts';
import { approvalModeOf, permissionOf, profileRoutes } from './profiles/profile-routes.ts';
import { openSecrets } from './profiles/secrets.ts';
import type { ReadFolders } from './read-folders.ts';
import { CommandInbox } from './remote-control/command-inbox.ts';
import { JournalFeed } from './remote-control/journal-feed.ts';
import { remoteControlRoutes } from './remote-control/routes.ts';
import { Programs } from './running-programs.ts';
import { Conductor } from './runs/conductor.ts';
import { FollowUps, followUpRoutes } from './runs/follow-ups.ts';
import { runRoutes } from './runs/routes.ts';
import { RunStore, type StoredRun } from './runs/run-store.ts';
import { fileRoutes } from './spaces/files.ts';
import { Uploads } from './spaces/uploads.ts';
import { Workspaces, workspaceRoutes } from './spaces/workspaces.ts';
import { versionRoutes, withReason } from './versions/routes.ts';
import { Versions } from './versions/versions.ts';
import { forgetTask } from './work/forget-task.ts';
import { loadWhenQuiet } from './work/model/early-packages.ts';
import { keepToolCallers } from './work/model/weak-model.ts';
import { InternetWords } from './work/said/outside-words.ts';
import { type Script, ScriptedWork } from './work/scripted-work.ts';
import { ConnectorsByAccount } from './work/tools/connectors/connectors-of-account.ts';
import type { ReadDocument } from './work/tools/documents/document-workers.ts';
import { createWork } from './work/work.ts';

/**
 * A small agent backend that plans tasks, works in the user's folder, and remembers what happened.
 */
export function createBackend(
  environment: Environment,
  {
    launcher,
    readDocument,
    readManyFolders,
  }: { launcher: string; readDocument: ReadDocument; readManyFolders?: ReadFolders },
) {
  const { capability, home, data, browser, browserCookies } = environment;
  const origins = environment.pageOrigins;
  // What the backend keeps for itself goes below this folder, while `mcp.json`, `skills` and
  // `cdp-browsers.json` lie directly in `home`.
  const folder = join(home, 'backend');
  const ownConnectors = new OwnConnectors(join(home, 'mcp.json'));
  const agentPrograms = new Programs(home);
  const connectors = new ConnectorsByAccount(
    agentPrograms.sharedVariables,
    join(folder, 'connectors'),
  );
  const records = new Records(join(folder, 'records'));
  keepToolCallers(records.table('tool_callers'));
  const skillOwners = records.table<SkillOwner>('skill_owners');
  // Makes new objects on each call. What accounts have in common is the `skills` folder and the
  // `skill_owners` table, so nothing is kept per account here.
  const skillsOf = (account: AccountId) =>
    new Skills(new SkillFolders(join(home, 'skills'), skillOwners, account));
  const skillSwitches = new SkillSwitches(records);
  const notes = new Notes(records);
  const workspaces = new Workspaces(records, data);
  const versions = new Versions(records, workspaces);
  // Used for a Space whose profile was never saved. Git counts as on only if a user is given and
  // versions are kept for that user; without a user, `enabled` is false in any case.
  const configurations = new Configurations(records, (id, user) => ({
    permissions: { profile: approvalModeOf(workspaces.profile(id).profile_name) },
    git: { enabled: user !== undefined && versions.isKept(id, user), remotePolicy: 'allow' },
  }));
  const assets = new ProfileAssets(join(folder, 'profile-assets'));
  const secrets = openSecrets(environment.broker);
  const proposals = new Proposals(records, secrets);
  const runs = new RunStore(records, join(folder, 'runs'));
  const followUps = new FollowUps(records, (message) => runs.tellWithdrawn(message));
  const uploads = new Uploads(join(folder, 'uploads'));
  const watchedFolders = new WatchedFolders(join(folder, 'copies'), readManyFolders);
  // Nothing waits for the recovery here. The conductor's callback does so for its own run, with
  // `recovered(run.id)`, before it touches the work folder.
  for (const { run_id } of runs.list({ status: ['interrupted'] }).runs) {
    watchedFolders.recover(run_id, runs.changesOf(run_id), agentPrograms.leftOverEnded);
  }
  const copyLimit = new CopyLimit(() => runs.allChanges());
  // `forgetDeleted` can be named this early because function declarations are hoisted, but it uses
  // `conductor`, which gets its value further down. So the feed must not call it while the backend
  // is still being built; it is opened from the middleware.
  const journalFeed = new JournalFeed(runs, environment.serverUrl, forgetDeleted);
  const poolFile = join(home, 'cdp-browsers.json');
  const programs: BrowserPrograms = {
    browser,
    launcher,
    cookies: browserCookies,
    explain: (failure, port) => say(LAUNCH_FAILURES[failure], { port: String(port) }),
  };
  // The place depends on the browser program, so the pool and the login browsers both build on it
  // instead of on `folder`.
  const profiles = profilesPlace(programs.browser, folder, homedir());
  const pool = openPool({ file: poolFile, profiles: join(profiles, 'browsers'), programs });
  const logins = new LoginBrowsers(programs, join(profiles, 'login-browser'));
  // The key is `project_id`, which is the session's id. This is in memory only: a restart empties
  // it, and `forgetSession` takes out single entries.
  const internetWords = new Map<string, InternetWords>();
  // Most entries are functions of the request, not values. So a profile or connector that changes
  // while the backend runs counts from the next call on, without a restart.
  const ownWork = createWork({
    folderOf: (request) => workspaces.folderOf(request),
    permissionOf(request) {
      const { space_id = '' } = request;
      const { permissions, git } = configurations.draft(space_id).document.spec;
      const { profile_name } = workspaces.profile(space_id);
      // The draft can widen `request_approval` to `workspace_write`, and nothing else. With any
      // other profile name, that name holds, whatever the draft says.
      const mayWrite =
        permissions.profile === 'workspace_write' && profile_name === 'request_approval';
      const profile = mayWrite ? 'workspace_write' : profile_name;
      const lastingYeses = workspaces.lastingYeses(request);
      return { profile, remotePolicy: git.remotePolicy, lastingYeses };
    },
    profileOf: (request) => openProfile(request, { configurations, proposals, assets, secrets }),
    skillsOf: async (request, agent) =>
      skillSwitches.enabled(await skillsOf(accountOf(request)).all(), request, agent),
    subscription: environment,
    connectorsOf: (request) => connectors.of(accountOf(request)),
    programsOf: (request) => agentPrograms.of(request),
    memoryOf: (request) => new TaskMemory(notes, request),
    ownConnectors: (request) => ownConnectors.forTask(accountOf(request)),
    services: environment.services,
    readDocument,
    // A pool file that can't be read counts as no browsers, so the task goes on. The handler is
    // the second argument of `then`: it covers the reading, but not an error thrown by `ownedBy`.
    poolBrowsers: (request) =>
      readEntries(poolFile).then(
        (browsers) => ownedBy(accountOf(request), browsers),
        () => [],
      ),
    changesOf: ({ run_id }, workFolder) =>
      watchedFolders.begin(run_id, workFolder, runs.changesOf(run_id)),
    async lastChange(request, workFolder) {
      // Without kept versions for this folder there is nothing to compare with, so the search for
      // the last review is spared.
      if (!versions.runs.areKept(request, workFolder)) return null;
      const last = await findLastReview(request, workFolder, { runs, watched: watchedFolders });
      return last && versions.runs.changeOf(last, request, workFolder);
    },
    logOf: (runId) => runs.workLogOf(runId),
    resultsOf: (request) => runs.resultsOf(request.project_id, accountOf(request)),
    sessionLogOf: (request) => runs.sessionLogOf(request.project_id, accountOf(request)),
    // Creates the words at first use and stores them at once, so that later tasks of the same
    // session add to the same object.
    internetOf({ project_id }) {
      const words = internetWords.get(project_id) ?? new InternetWords();
      internetWords.set(project_id, words);
      return words;
    },
    // Looks at the follow-up message first, then at the run's record. `created_at` is in seconds
    // and `Date` takes milliseconds: 1700000000 becomes 1700000000000. A missing time, or 0, gives
    // the present moment.
    cameIn(request) {
      const { created_at } = followUps.messageOf(request) ?? runs.get(request.run_id) ?? {};
      return created_at ? new Date(created_at * 1000) : new Date();
    },
    isAutomation: (request) => followUps.messageOf(request)?.source === 'scheduled',
    messagesOf: (request) => runs.messages(request.project_id),
  });
  // Null unless the environment is controlled. The service then gets null as its `control`, and
  // runs go straight to `ownWork`.
  const scripted = environment.isControlled ? new ScriptedWork(ownWork) : null;
  // The order matters: recovery from an interruption has to be over before `beforeRun` looks at
  // the folder, and that before the work changes it. If one of these fails, the work doesn't start
  // and the `finally` part isn't reached.
  const conductor = new Conductor(runs, async (run) => {
    // Agents are told the time. This makes Node look for the time zone again, because computers travel.
    if (process.env.TZ === undefined) delete process.env.TZ;
    await watchedFolders.recovered(run.id);
    await versions.beforeRun(run.request, await workspaces.folderOf(run.request));
    // Kept in a constant because `removeEventListener` only finds the very function that was
    // added.
    const endPrograms = () => void agentPrograms.end({ run: run.id });
    run.signal.addEventListener('abort', endPrograms);
    try {
      // Without scripted work the left side is undefined, so `ownWork` runs. A promise from
      // `scripted.work` is taken as it is, since `??` looks at the promise and not at its result.
      await (scripted?.work(run) ?? ownWork(run));
    } finally {
      // Those of a finished task continue, such as a server for the user to look at.
      run.signal.removeEventListener('abort', endPrograms);
      // Also runs when the work has failed or was stopped. It is waited for, unlike the two steps
      // after it, which may still be going on when the run counts as over.
      await versions.afterRun(run.request);
      if (!run.isInterrupted) void versions.runs.keepChange(run.id, runs.changesOf(run.id));
      void copyLimit.runEnded(runs.changesOf(run.id));
    }
  });

  // Must reject when versions can't be turned on: `applyProfile` takes a rejection to mean that
  // Git stays off.
  async function keepVersions(id: string, user: User, isOn: boolean): Promise<void> {
    if (!isOn) return versions.spaces.turnOff({ id, user });
    await workspaces.scratch(id, user);
    await withReason(() => versions.spaces.turnOn({ id, user }, true));
  }

  async function forgetSession(id: string): Promise<void> {
    // Collected first, because the lists of attachments go away with the runs and follow-ups that
    // are removed below.
    const attached = [...runs.attachments(id), ...followUps.attachments(id)];
    conductor.end(id);
    void agentPrograms.end({ session: id });
    // At the same moment, because an open page begins the next message as soon as the work has ended.
    followUps.removeSession(id);
    // The first wait in this function. Everything above happens in one go, so no request can come
    // between the end of the work and the removal of waiting messages.
    await uploads.remove(attached);
    // Reached only once the files are gone. If their removal fails, the runs are still listed, and
    // another call finds their attachments again.
    runs.removeSession(id);
    internetWords.delete(id);
    notes.remove({ scope_type: 'project', scope_id: id });
    versions.runs.forgetSession(id);
    records.eraseRemoved();
  }

  /** The record goes last, because the cloud names the task again until there is none. */
  async function forgetRun({ run_id, project_id, account = null, attaches = [] }: StoredRun) {
    conductor.runById(run_id)?.stop('cancelled');
    // Waits for the whole session and not just this run, since other tasks of the session use the
    // same log and results, which are changed next.
    await conductor.whenIdle(project_id);
    forgetTask(run_id, {
      log: runs.sessionLogOf(project_id, account),
      results: runs.resultsOf(project_id, account),
      workLogs: runs.openWorkLogs(project_id).filter((file) => file !== runs.workLogOf(run_id)),
    });
    versions.runs.forget(run_id);
    // Compares objects, not ids, so `messages()` and `get()` have to return the same object for a
    // run. Otherwise the run's own attachments would count as needed and stay.
    const others = runs.messages().filter((message) => message !== runs.get(run_id));
    const sent = others.flatMap((message) => message.attaches ?? []);
    const needed = new Set([...sent, ...followUps.attachments()]);
    // A file goes only if no other message has it. If this run attaches a and b, and a waiting
    // message in any session attaches b, only a is removed.
    await uploads.remove(attaches.filter((path) => !needed.has(path)));
    runs.remove(run_id);
    records.eraseRemoved();
  }

  /** Gets everything that the user has ever deleted. Of most of it, nothing is left here. */
  async function forgetDeleted({ user_id, project_ids, run_ids }: DeletedWork): Promise<void> {
    const kept = new Set([runs, followUps, notes, versions.runs].flatMap((one) => one.sessions()));
    // One session after the other, and before the runs: those that went with their session are no
    // longer found below.
    for (const id of project_ids) if (kept.has(id)) await forgetSession(id);
    // Runs of another account are left alone even if their ids are listed. A run without an
    // account counts as this user's.
    const account = accountOf({ user_id });
    // The empty array makes `flatMap` drop ids that aren't stored: of a, b and c with only b
    // known, just the run of b is left.
    const own = run_ids.flatMap((id) => runs.get(id) ?? []);
    // A task may have to wait for others of its session.
    await Promise.all(own.map((run) => (run.account ?? account) === account && forgetRun(run)));
  }

  /**
   * The page repeats the request if this fails. So the records that lead to files and secrets are
   * deleted last.
   */
  async function forgetSpace(id: string, user: User): Promise<void> {
    for (const sessionId of runs.sessions(id)) await forgetSession(sessionId);
    notes.remove({ scope_type: 'space', scope_id: id });
    versions.runs.forgetSpace(id);
    versions.spaces.forget({ id, user });
    // The ids are noted now, because assets are stored under them too and the proposals themselves
    // are removed only after the secrets.
    const installations = proposals.inSpace(id).map(({ proposal_id }) => proposal_id);
    await Promise.all([id, ...installations].map((one) => assets.remove(one)));
    await secrets.forgetSpace(id);
    for (const installation of installations) proposals.remove(installation);
    workspaces.removeProfile(id);
    configurations.remove(id);
    records.eraseRemoved();
  }

  // Spares the work below when one account sends many requests in a row. Only the latest is
  // remembered: A, A, B, A is welcomed three times.
  let lastAccount: AccountId = null;

  /**
   * Call this with the account of each request. Otherwise the next account would get what has no
   * owner yet if this one never uses it.
   */
  function welcome(account: AccountId): void {
    if (account === null || account === lastAccount) return;
    // Set before the calls below, so that requests arriving while they are under way don't start
    // them again.
    lastAccount = account;
    void ownConnectors.forTask(account);
    void logins.of(account);
    // The host has a pool of its own, with the same file.
    if (environment.browserPort === null) void pool.list(account);
  }

  const app = createService({
    origins,
    control: scripted && {
      reset(seed) {
        // Work ends before the stores are emptied; a task still going could otherwise write into
        // the newly seeded records.
        conductor.endAll();
        scripted.forget();
        runs.forget();
        records.reset(seed as Parameters<Records['reset']>[0]);
      },
      more: { run: (script: Script) => scripted.next(script) },
    },
  });
  // Stays ahead of the other middleware and the routes, because they run in the order in which
  // they are added. A request refused here neither opens the journal feed nor welcomes an account.
  app.use(requireAccess(origins, capability));
  app.use((context, next) => {
    journalFeed.open(context.req.header('authorization'));
    const account = findAccount(context);
    // Happens again with each request that has an account, so `loadWhenQuiet` has to put up with
    // repeated calls, as does `open` above.
    if (account !== null) loadWhenQuiet();
    welcome(account);
    return next();
  });
  app.get('/health', (context) => context.json({ status: 'ok' }));
  // The keys are method and path. If two of these tables had the same key, the later one would
  // replace the earlier without an error.
  const routes: BackendRoutes = {
    ...runRoutes(conductor, runs, followUps, (session) => void agentPrograms.end({ session })),
    'POST /runs/interrupt': ({ caller }) => {
      // Stops the caller's runs first, then what they were using. The answer doesn't wait for
      // programs and login browsers to end.
      conductor.interrupt(caller);
      connectors.end(caller);
      void agentPrograms.end({ account: caller });
      void logins.end(caller);
      return {};
    },
    ...followUpRoutes(followUps),
    ...remoteControlRoutes(new CommandInbox(records)),
    ...workspaceRoutes(workspaces, forgetSpace),
    ...profileRoutes({ configurations, workspaces, keepVersions }),
    ...publishRoutes({
      configurations,
      assets,
      serverUrl: environment.serverUrl,
      // A Space that didn't come from a proposal has no such values, hence 0.
      countLocalValues: (spaceId) => proposals.ofSpace(spaceId)?.values.length ?? 0,
    }),
    ...installRoutes({
      proposals,
      configurations,
      assets,
      secrets,
      serverUrl: environment.serverUrl,
      async applyProfile(id, user, document) {
        const { permissions, git } = document.spec;
        workspaces.setProfile(id, permissionOf(permissions.profile));
        const enabled = await keepVersions(id, user, git.enabled).then(
          () => git.enabled,
          // Everything else works without Git.
          () => false,
        );
        // Tells what came of it, not what was asked for: if `enabled` was true but versions
        // couldn't be turned on, the returned document says false.
        return { ...document, spec: { ...document.spec, git: { ...git, enabled } } };
      },
      endServers(account, names) {
        for (const name of names) connectors.of(account).end(name);
      },
    }),
    ...pluginRoutes({ configurations, records, assets }),
    ...fileRoutes(workspaces, runs, followUps, uploads),
    ...changeRoutes(runs, watchedFolders),
    ...versionRoutes(versions, (spaceId) => {
      // Only when Git is still off in the profile, since `follow` raises the version each time,
      // and an open page with the older one would then be refused on saving.
      const { git } = configurations.draft(spaceId).document.spec;
      if (!git.enabled) configurations.follow(spaceId, { git: { ...git, enabled: true } });
    }),
    ...skillRoutes(skillsOf, skillSwitches),
    ...connectorRoutes(ownConnectors, (account) => connectors.of(account)),
    ...poolRoutes(pool),
    ...cookieRoutes(logins),
    ...memoryRoutes(notes),
    ...checkRoutes,
  };
  addRoutes(app, findAccount, routes);
  return {
    app,
    /** Call this last. */
    endPrograms() {
      agentPrograms.endByForce();
      watchedFolders.close();
    },
    async close() {
      // The feed closes before the records, because it works on runs that are stored in them.
      journalFeed.close();
      records.close();
      // All four begin to close before any is waited for. If one fails, `close` rejects without
      // waiting for the rest.
      const closing = [agentPrograms.close(), connectors.close(), logins.close(), pool.stop()];
      await Promise.all(closing);
    },
  };
}
