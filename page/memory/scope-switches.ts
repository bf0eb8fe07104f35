/*
 * Saves the capture and use switches of a memory scope, whose state carries a revision that each
 * change must name. A choice enters `switches` under an id made of scope and setting; saving then
 * queues per scope, sends the last known revision and records the one that comes back. For
 * display, `withChosenSwitches` lays pending choices over a listed state. New states have to pass
 * through `noticed`, or the next change would name an outdated revision.
 */
import type { MemoryScope, MemoryScopeState } from '#api/memory.ts';
import { inTurn } from '#page/foundation/in-turn.ts';
import { openChoices } from '#page/foundation/requests/choices.ts';
import { changeVersion } from '#page/foundation/requests/saving.ts';
import { isConflict, reasonOf } from '#page/foundation/requests/service-response.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { fetchMemoryEntries, type MemorySetting, updateMemoryScopeSettings } from './memory-api.ts';

/**
 * The content of a switch's id: `idOf` writes these fields as JSON, and `read` and `save` parse
 * them back.
 */
interface Place extends MemoryScope {
  setting: MemorySetting;
}

/** As last heard of, by scope. */
const revisions = new Map<string, number>();

const switches = openChoices<boolean, MemoryScopeState & Pick<Place, 'setting'>>('memory switch', {
  async read(id) {
    const { setting, ...scope }: Place = JSON.parse(id);
    return { ...(await readState(scope)), setting };
  },
  // A scope's state holds both switches, so the `setting` added by `read` and `save` tells which
  // one this id means.
  valueOf: (state) => state[state.setting],
  async save(id, isOn) {
    const { setting, ...scope }: Place = JSON.parse(id);
    // Each change names the revision that the last one has made.
    const state = await inTurn(`memory switches ${keyOf(scope)}`, () => save(scope, setting, isOn));
    return { ...state, setting };
  },
  onResumed(_id, error) {
    if (error) tellSwitchFailure(error);
  },
});

/**
 * Leaves out the setting, unlike `idOf`, because both switches of a scope share one revision and
 * therefore one queue.
 */
const keyOf = ({ scope_type, scope_id }: MemoryScope) => JSON.stringify([scope_type, scope_id]);

async function readState(scope: MemoryScope): Promise<MemoryScopeState> {
  return noticed(scope, (await fetchMemoryEntries(scope)).scope_state);
}

async function save(scope: MemoryScope, setting: MemorySetting, isOn: boolean) {
  const change = async () => {
    // Reads first only if no revision of this scope is known. With `??`, a revision of 0 counts as
    // known.
    const revision = revisions.get(keyOf(scope)) ?? (await readState(scope)).revision;
    return noticed(scope, await updateMemoryScopeSettings(scope, revision, { [setting]: isOn }));
  };
  // The read also records the current revision. If 5 was held and this brings 6, a repeated
  // `change` sends 6.
  const findSaved = async () => {
    const state = await readState(scope);
    return state[setting] === isOn ? state : undefined;
  };
  return changeVersion(change, findSaved).catch((error) => {
    // Only a conflict is tried again, and only once; a second failure goes to the caller.
    if (!isConflict(error)) throw error;
    // Another window has changed the other switch.
    return change();
  });
}

function noticed(scope: MemoryScope, state: MemoryScopeState): MemoryScopeState {
  revisions.set(keyOf(scope), state.revision);
  return state;
}

export function tellSwitchFailure(error: unknown): void {
  toast.error(reasonOf(error, translate('setting.backend-unreachable')));
}

/** Fails if the user's last choice can't be saved. Then `findSavedSwitch` returns what counts. */
export function chooseMemorySwitch(scope: MemoryScope, setting: MemorySetting, isOn: boolean) {
  return switches.choose(idOf(scope, setting), isOn, !isOn);
}

export function findSavedSwitch(scope: MemoryScope, setting: MemorySetting): boolean | undefined {
  return switches.findSaved(idOf(scope, setting));
}

/** As the user has chosen, even if the backend doesn't know it yet. */
export function withChosenSwitches(scope: MemoryScope, listed: MemoryScopeState): MemoryScopeState {
  const state = noticed(scope, listed);
  // A chosen `false` must win over a listed `true`, which `||` would not allow.
  const chosen = (setting: MemorySetting) => switches.find(idOf(scope, setting)) ?? state[setting];
  return {
    ...state,
    capture_enabled: chosen('capture_enabled'),
    use_enabled: chosen('use_enabled'),
  };
}

/**
 * Picks the fields in a fixed order, so a switch has the same id whatever else the scope object
 * carries.
 */
function idOf({ scope_type, scope_id }: MemoryScope, setting: MemorySetting): string {
  return JSON.stringify({ scope_type, scope_id, setting });
}
