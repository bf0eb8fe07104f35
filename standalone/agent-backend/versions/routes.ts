/*
 * Maps the HTTP routes for a Space's versions to calls on `spaces` and `operations`. GET routes
 * take the user from the query, POST routes from the body. Handlers may throw at once or reject
 * later; a shared wrapper catches both, turns known Git failures into refusals with status 409,
 * and passes other errors on.
 */
import { Refused, requiredText } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { BackendRoutes } from '../account.ts';
import { userOf } from '../spaces/workspaces.ts';
import { GitFailed, GitMissing } from './git.ts';
import { Unusable } from './repository.ts';
import type { Versions } from './versions.ts';

const MOST_ARGUMENTS = 200;
/**
 * Used if the limit is missing, not a number or rounds down to 0: `abc` gives NaN and 0.5 gives 0,
 * so both lead to 50, while 20.9 gives 20.
 */
const USUAL_COMMITS = 50;

/** `onTurnedOn` is called when a Space's versions are turned on. */
export function versionRoutes(
  versions: Versions,
  onTurnedOn: (spaceId: string) => void,
): BackendRoutes {
  const { spaces, runs, operations } = versions;

  return withReasons({
    'GET /spaces/{spaceId}/git/status': ({ parameters, query }) =>
      spaces.status({ id: parameters.spaceId, user: userOf(query) }),
    'POST /spaces/{spaceId}/git/bootstrap': async ({ parameters, body }) => {
      // Only the boolean `true` passes as such; the text `true` or the number 1 becomes false.
      await spaces.turnOn({ id: parameters.spaceId, user: userOf(body) }, body.allow_init === true);
      // Not reached if turning on fails.
      onTurnedOn(parameters.spaceId);
      return {};
    },
    'POST /spaces/{spaceId}/git/save-point': ({ parameters, body }) =>
      spaces.save(
        { id: parameters.spaceId, user: userOf(body) },
        {
          ...body,
          operation_request_id: requiredText(body, 'operation_request_id'),
          message: String(body.message ?? ''),
        },
      ),
    'GET /spaces/{spaceId}/git/history': ({ parameters, query }) =>
      spaces.history(
        { id: parameters.spaceId, user: userOf(query) },
        Math.floor(Number(query.limit)) || USUAL_COMMITS,
        runs.projectFinder(),
      ),
    'POST /spaces/{spaceId}/git/operations:preview': ({ parameters, body }) =>
      operations.preview({ id: parameters.spaceId, user: userOf(body) }, commandIn(body)),
    'POST /spaces/{spaceId}/git/operations': ({ parameters, body }) =>
      operations.run(
        { id: parameters.spaceId, user: userOf(body) },
        { ...body, ...commandIn(body) },
      ),
  });
}

/** Answers with the reason when Git can't do something, rather than with an internal error. */
function withReasons(routes: BackendRoutes): BackendRoutes {
  const told = Object.entries(routes).map(([name, handler]) => {
    const answer = handler as (call: unknown) => unknown;
    // The call sits in a closure, so that what a handler throws before it returns a promise also
    // reaches the `catch`.
    return [name, async (call: unknown) => withReason(() => answer(call))];
  });
  return Object.fromEntries(told);
}

/** Turns known failures of Git into refusals that state the reason. */
export async function withReason(act: () => unknown): Promise<unknown> {
  try {
    // Without `await`, a rejected promise would leave the `try` block and skip the `catch`.
    return await act();
  } catch (error) {
    if (error instanceof Unusable) {
      throw new Refused(409, { code: error.state, message: error.message });
    }
    if (error instanceof GitMissing) {
      throw new Refused(409, { code: 'git_missing', message: say('Git is not installed.') });
    }
    // Refusals from the handlers' own checks, such as the 422 for a bad `argv`, pass through here
    // unchanged.
    if (!(error instanceof GitFailed)) throw error;
    console.error(error);
    throw new Refused(409, { code: 'git_failed', message: error.message });
  }
}

/**
 * The routes spread this result after the body, so the checked values replace the raw ones.
 */
function commandIn(body: { operation_request_id?: string; argv?: unknown }) {
  const operation_request_id = requiredText(body, 'operation_request_id');
  const { argv } = body;
  // A list of 200 texts passes, 201 or none is refused. A NUL can't be part of a process argument.
  const isCommand =
    Array.isArray(argv) &&
    argv.length > 0 &&
    argv.length <= MOST_ARGUMENTS &&
    argv.every((argument) => typeof argument === 'string' && !argument.includes('\0'));
  if (!isCommand) throw new Refused(422, 'argv must be a list of texts');
  return { operation_request_id, argv: argv as string[] };
}
