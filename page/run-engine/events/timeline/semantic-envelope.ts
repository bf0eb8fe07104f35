/*
 * Checks the description in `payload.semantic` against the word lists of its schema version and
 * copies it into a new object. It is accepted or refused as a whole: one unknown term gives null,
 * and code such as `phaseOf` then goes by event names. The lists are built once, when the module
 * loads.
 */
import { asRecord, firstText, type JsonRecord } from '#page/foundation/json-value.ts';

/** The backend's own description of an event, in a vocabulary that both sides know. */
export interface SemanticEnvelope {
  kind: string;
  subject: { type: string; id: string };
  actor?: { type?: string; id?: string; name?: string };
  lifecycle: { phase: string; status: string };
  /**
   * Blank values are removed, so a key may be missing although the type promises a string.
   */
  correlation: Readonly<Record<string, string>>;
  completeness: { state: 'complete' | 'partial'; missing_fields: string[] };
  provenance?: { source?: string };
}

/**
 * Version 2 adds steps and their interruptions to the terms of version 1. The same envelope with
 * the phase "resumed" is therefore accepted under "2" and refused under "1".
 */
const VOCABULARIES = new Map([
  ['1', vocabulary()],
  [
    '2',
    vocabulary({
      kinds: 'step',
      subjects: 'step',
      phases: 'blocked resumed interrupted',
      statuses: 'blocked interrupted',
    }),
  ],
]);

const ACTORS = words('agent system user');

/** Returns null if it contains unknown terms. */
export function parseSemanticEnvelope(payload: JsonRecord): SemanticEnvelope | null {
  // The comparison is strict: the text "1" is refused here, while the semantic version below is
  // compared as text.
  if (payload.display_schema_version !== 1) return null;
  const known = VOCABULARIES.get(firstText(payload.semantic_schema_version));
  if (!known) return null;

  const semantic = asRecord(payload.semantic);
  const subject = asRecord(semantic.subject);
  const lifecycle = asRecord(semantic.lifecycle);
  const completeness = asRecord(semantic.completeness);
  const actor = asRecord(semantic.actor);
  const provenance = asRecord(semantic.provenance);
  const kind = firstText(semantic.kind);
  const subjectType = firstText(subject.type);
  const phase = firstText(lifecycle.phase);
  const status = firstText(lifecycle.status);
  const state = firstText(completeness.state);
  // An actor without a type is allowed, but an unlisted type such as "robot" makes the whole
  // envelope invalid.
  const actorType = firstText(actor.type);
  const isKnown =
    known.kinds.has(kind) &&
    known.subjects.has(subjectType) &&
    known.phases.has(phase) &&
    known.statuses.has(status) &&
    (actorType === '' || ACTORS.has(actorType));
  // Testing `state` against both literals also narrows its type, which the returned object needs.
  if (!isKnown || (state !== 'complete' && state !== 'partial')) return null;

  // Anything but a list counts as no missing fields and doesn't invalidate the envelope.
  const missing = Array.isArray(completeness.missing_fields) ? completeness.missing_fields : [];
  // Spreading `false` adds nothing, so `actor` and `provenance` are absent, rather than empty,
  // when the payload gives no fields for them.
  return {
    kind,
    subject: { type: subjectType, id: firstText(subject.id) },
    lifecycle: { phase, status },
    correlation: textsOf(semantic.correlation),
    completeness: { state, missing_fields: missing.map((one) => firstText(one)).filter(Boolean) },
    ...(Object.keys(actor).length > 0 && {
      actor: {
        type: actorType || undefined,
        id: firstText(actor.id) || undefined,
        name: firstText(actor.name) || undefined,
      },
    }),
    ...(Object.keys(provenance).length > 0 && {
      provenance: { source: firstText(provenance.source) || undefined },
    }),
  };
}

function textsOf(record: unknown): Record<string, string> {
  const texts = Object.entries(asRecord(record)).map(([key, value]) => [key, firstText(value)]);
  return Object.fromEntries(texts.filter(([, text]) => text));
}

/**
 * The defaults are empty, so version 1 gets just the base terms. Each call creates new sets, and
 * the versions share none.
 */
function vocabulary(more = { kinds: '', subjects: '', phases: '', statuses: '' }) {
  return {
    kinds: words(
      `agent agent_turn browser_operation command_execution file_change file_operation
       git_conflict_resolution git_integration narration plan plan_operation subtask tool_call
       workspace_writer ${more.kinds}`,
    ),
    subjects: words(
      `activity_stream agent agent_turn agent_workspace artifact file plan task tool_call
       writer_request ${more.subjects}`,
    ),
    phases: words(`requested started progress completed failed cancelled unknown ${more.phases}`),
    statuses: words(
      `pending running completed failed timed_out outcome_unknown cancelled unknown
       ${more.statuses}`,
    ),
  };
}

/**
 * Trimming matters: with an empty addition the text ends in a space, and splitting it would put ""
 * into the set. A missing phase or status, which reads as "", would then pass as known.
 */
function words(text: string): Set<string> {
  return new Set(text.trim().split(/\s+/));
}
