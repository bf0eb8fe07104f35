/*
 * Maps the HTTP requests for memory to calls of the notes store. Handlers that address a scope
 * build it through `readScope`, whether it comes from the query, the path or the body, while those
 * for a single note pass its id on. Version conflicts, repeated requests and limits are left to
 * the store, whose refusals pass through the handlers uncaught.
 */
import type { MemoryScope, MemoryScopeType } from '#api/memory.ts';
import { Refused, requiredText } from '../../http/routes.ts';
import type { BackendRoutes } from '../account.ts';
import type { Notes } from './notes.ts';

/**
 * Typed as plain strings so that `includes` accepts any input, while `satisfies` still checks each
 * item against the scope types.
 */
const TYPES: readonly string[] = ['user', 'space', 'project'] satisfies MemoryScopeType[];

/** Notes written by the user count as confirmed. */
const BY_USER = { created_by: 'user', source_trust: 'user_confirmed', confirmed_by_user: true };

export function memoryRoutes(notes: Notes): BackendRoutes {
  // DELETE on an entry only archives it, which is why a restore route can bring it back.
  return {
    'GET /memory/entries': ({ query }) => {
      const scope = readScope(query);
      // Only the exact text "true" includes archived notes.
      const items = notes.list(scope, { withArchived: query.include_deleted === 'true' });
      // Hands over the list just read to spare a second pass. Archived notes in it don't add to
      // the token count.
      return { items, scope_state: notes.state(scope, items) };
    },
    'POST /memory/entries': ({ query, body }) => {
      const { kind, request_id } = body;
      return notes.add(
        readScope(query),
        { content: requiredText(body, 'content'), kind, request_id },
        BY_USER,
      );
    },
    'PATCH /memory/entries/{memoryId}': ({ parameters, body }) =>
      notes.edit(parameters.memoryId, { ...body, content: requiredText(body, 'content') }),
    'DELETE /memory/entries/{memoryId}': ({ parameters, body }) =>
      notes.archive(parameters.memoryId, body),
    'POST /memory/entries/{memoryId}/restore': ({ parameters, body }) =>
      notes.restore(parameters.memoryId, body),
    'POST /memory/entries/{memoryId}/confirm': ({ parameters, body }) =>
      notes.confirm(parameters.memoryId, body),
    'POST /memory/entries/{memoryId}/pin': ({ parameters, body }) =>
      notes.pin(parameters.memoryId, body),
    'POST /memory/scopes/summaries': ({ body }) => ({
      items: notes.summaries((body.scopes ?? []).map(readScope)),
    }),
    'PATCH /memory/scopes/{type}/{id}/settings': ({ parameters, body }) =>
      notes.changeSettings(scopeAt(parameters), body),
    'POST /memory/scopes/{type}/{id}/consolidate': ({ parameters, body }) => {
      notes.consolidate(scopeAt(parameters), body.request_id);
      return {};
    },
    'GET /memory/reconciliation': ({ query }) => ({ items: notes.conflictsOf(readScope(query)) }),
    'POST /memory/reconciliation/{reconciliationId}/resolve': ({ parameters, body }) => {
      // Checked here because `settle` would treat any other value like `local` and drop the
      // conflict for good.
      if (body.decision !== 'local' && body.decision !== 'cloud') {
        throw new Refused(422, 'The decision must be "local" or "cloud"');
      }
      notes.settle(parameters.reconciliationId, body.decision);
      return {};
    },
  };
}

function scopeAt({ type, id }: { type: string; id: string }): MemoryScope {
  return readScope({ scope_type: type, scope_id: id });
}

/**
 * Throws on an unsuitable scope, so a single one among those in a summaries request refuses the
 * whole request.
 */
function readScope(given: { scope_type?: string; scope_id?: string }): MemoryScope {
  const scope_type = requiredText(given, 'scope_type');
  // The cast below relies on this check.
  if (!TYPES.includes(scope_type)) throw new Refused(422, 'Notes belong to nothing of this kind');
  return { scope_type: scope_type as MemoryScopeType, scope_id: requiredText(given, 'scope_id') };
}
