/*
 * Turns the payload of an event into the details of a question or approval, whichever of several
 * nestings and field names the payload uses. `placesOf` lists the records to search, and
 * `readDetails` looks for each detail in them in that order, so a usable value in an earlier
 * record hides one in a later record. The small readers check one shape each and return undefined
 * for what they can't use, which lets the search go on. Undefined thus means that the event says
 * nothing about a detail, whereas null or an empty list can be a statement of its own.
 */
import { isRecord } from '#api/json.ts';
import { asRecord, firstText, type JsonRecord } from '../../json-value.ts';
import { humanizeEventName, read, readIn } from '../timeline/text.ts';

/** What an answer needs to know, as of the latest event. */
export interface InteractionDetails {
  readonly version?: number;
  readonly approvalId?: string;
  readonly actionDigest?: string;
  readonly title?: string;
  readonly prompt?: string;
  readonly agent?: string;
  readonly operation?: string;
  /**
   * Null states that there is no expiry, undefined that the event didn't mention one.
   */
  readonly expiresAt?: string | number | null;
  readonly deadlineAt?: string | number | null;
  readonly allowedScopes?: readonly string[];
  readonly targetResources?: readonly string[];
  readonly displayArguments?: Readonly<Record<string, unknown>>;
  readonly ruleMatcher?: RuleMatcher | null;
  /**
   * May be empty, if the event sent an empty list or one without a usable entry.
   */
  readonly options?: readonly InteractionOption[];
  /**
   * Left undefined rather than empty when no field could be read.
   */
  readonly fields?: readonly InteractionField[];
}

interface RuleMatcher {
  readonly actionPattern: string | null;
  readonly resourcePattern: string | null;
  readonly matcherKind: string | null;
}

interface InteractionOption {
  readonly id: string;
  readonly label: string;
  /**
   * Keeps its own type: an enum's 2 stays a number, although its id and label are text.
   */
  readonly value: unknown;
  readonly description?: string;
}

interface InteractionField {
  readonly id: string;
  readonly label: string;
  readonly type?: string;
  readonly required: boolean;
  readonly description?: string;
  readonly placeholder?: string;
  readonly options?: readonly InteractionOption[];
}

/**
 * The records that may contain a request's fields, in order of precedence: the event's own data, its
 * `request` and its `prompt`.
 */
export function placesOf(data: JsonRecord): JsonRecord[] {
  return [data, asRecord(data.request), asRecord(data.prompt)];
}

/**
 * Each detail is searched for separately, so one result can mix values from several records. A
 * version counts only as a finite number: 3 is taken, the text "3" is passed over.
 */
export function readDetails(places: JsonRecord[]): InteractionDetails {
  // Actions are a fallback: the operation, target resources and normalized arguments are taken
  // from them only when no place offers its own.
  const actions = places.map((place) => asRecord(place.action));
  return {
    version: firstIn(places, ({ version }) =>
      Number.isFinite(version) ? Number(version) : undefined,
    ),
    approvalId: readIn(places, 'approval_id'),
    actionDigest: readIn(places, 'action_digest'),
    title: readIn(places, 'title'),
    prompt: readIn(places, 'question', 'prompt'),
    agent: readIn(places, 'agent', 'agent_name', 'agent_id'),
    operation: readIn([...places, ...actions], 'operation'),
    expiresAt: firstIn(places, ({ expires_at }) => readTime(expires_at)),
    deadlineAt: firstIn(places, (place) => readTime(place.deadline_at) ?? readTime(place.deadline)),
    allowedScopes: firstIn(places, (place) => readTexts(place.allowed_scopes)),
    targetResources:
      firstIn(
        places,
        (place) => readTexts(place.target_resources) ?? readTexts(place.conflict_paths),
      ) ?? firstIn(actions, (action) => readTexts(action.target_resources)),
    displayArguments:
      firstIn(places, (place) => readArguments(place.display_arguments)) ??
      firstIn(actions, (action) => readArguments(action.normalized_arguments)),
    ruleMatcher: readRuleMatcher(places),
    options: firstIn(places, (place) => readOptions(place.options)),
    fields:
      firstIn(places, (place) => readFields(place.fields)) ??
      readSchema(places.map((place) => place.response_schema).find(isRecord)),
  };
}

function firstIn<Value>(
  places: JsonRecord[],
  find: (place: JsonRecord) => Value | undefined,
): Value | undefined {
  for (const place of places) {
    const value = find(place);
    // The test is for undefined, not for truth, so null, 0 and an empty list end the search. With
    // `expires_at` null in the data and a date in `request`, the result is null.
    if (value !== undefined) return value;
  }
  return undefined;
}

/** Null means that there is no such time; absent and blank values are skipped. */
function readTime(value: unknown): string | number | null | undefined {
  // `Number.isFinite` doesn't convert, so a numeric text isn't caught here but returned as text
  // below.
  if (value === null || Number.isFinite(value)) return value as number | null;
  return typeof value === 'string' && value.trim() ? value : undefined;
}

function readTexts(value: unknown): string[] | undefined {
  if (!Array.isArray(value)) return undefined;
  // The list survives even if nothing is left in it: ['a', ' ', 3] becomes ['a'], and [' ']
  // becomes [], which still keeps later records from being asked.
  return value.filter((item) => typeof item === 'string' && item.trim());
}

function readArguments(value: unknown): JsonRecord | undefined {
  // An empty record counts as absent, so that the search can reach the action's normalized
  // arguments.
  return isRecord(value) && Object.keys(value).length > 0 ? value : undefined;
}

function readRuleMatcher(places: JsonRecord[]): RuleMatcher | null | undefined {
  const given = places.map((place) => place.rule_matcher);
  const matcher = given.find((one) => one !== undefined && one !== null);
  if (matcher === undefined) return given.at(-1) === null ? null : undefined;
  if (!isRecord(matcher)) return undefined;
  // Once there is a matcher, a missing or empty pattern becomes null, so all three keys are
  // present.
  return {
    actionPattern: read(matcher, 'action_pattern', 'actionPattern') || null,
    resourcePattern: read(matcher, 'resource_pattern', 'resourcePattern') || null,
    matcherKind: read(matcher, 'matcher_kind', 'matcherKind') || null,
  };
}

function readOptions(value: unknown): InteractionOption[] | undefined {
  if (!Array.isArray(value)) return undefined;
  return value.flatMap((item: unknown, index): InteractionOption[] => {
    if (typeof item === 'string') {
      return item.trim() ? [{ id: item, label: item, value: item }] : [];
    }
    if (!isRecord(item)) return [];
    // An option needs a text to show. Its id serves if it has neither label nor title; without any
    // of them it is dropped.
    const label = read(item, 'label', 'title', 'id', 'option_id');
    if (!label) return [];
    // Only a text that isn't blank can stand in for a missing id. So { label: 'Yes', value: 'y' }
    // gets the id "y", whereas { label: 'No', value: false } at index 1 gets "1" and keeps false
    // as its value.
    const ownValue = typeof item.value === 'string' ? item.value.trim() && item.value : '';
    // The index is that of the received list, so entries dropped before this one leave gaps
    // instead of shifting the ids.
    const id = read(item, 'option_id', 'id') || ownValue || String(index);
    // `Object.hasOwn` preserves a value of null, false or 0, which a test for truth would replace
    // by the id.
    return [
      {
        id,
        label,
        value: Object.hasOwn(item, 'value') ? item.value : id,
        description: read(item, 'description') || undefined,
      },
    ];
  });
}

function readFields(value: unknown): InteractionField[] | undefined {
  if (!Array.isArray(value)) return undefined;
  const fields = value.flatMap((item, index) => {
    if (!isRecord(item)) return [];
    const id = read(item, 'id', 'name') || String(index);
    // Only a literal true makes a field required. `enum` is consulted only if `options` isn't a
    // list at all; an empty list of options already shuts it out.
    return [
      {
        id,
        label: read(item, 'label', 'title') || humanizeEventName(id),
        type: read(item, 'type', 'input_type') || undefined,
        required: item.required === true,
        description: read(item, 'description', 'help_text') || undefined,
        placeholder: read(item, 'placeholder') || undefined,
        options: readOptions(item.options) ?? readOptions(item.enum),
      },
    ];
  });
  // Undefined instead of an empty list makes `firstIn` try the next record and `readDetails`
  // finally turn to the schema.
  return fields.length > 0 ? fields : undefined;
}

/**
 * Reads a JSON Schema object, whose property names become the field ids. A missing schema gives
 * undefined, just like one without properties.
 */
function readSchema(schema: JsonRecord | undefined): InteractionField[] | undefined {
  const required = Array.isArray(schema?.required) ? schema.required : [];
  const fields = Object.entries(asRecord(schema?.properties)).map(([id, value]) => {
    const property = asRecord(value);
    return {
      id,
      label: read(property, 'title') || humanizeEventName(id),
      type: read(property, 'type') || undefined,
      required: required.includes(id),
      description: read(property, 'description') || undefined,
      placeholder: read(property, 'placeholder') || undefined,
      options: Array.isArray(property.enum) ? property.enum.map(toOption) : undefined,
    };
  });
  return fields.length > 0 ? fields : undefined;
}

/**
 * Keeps numbers, booleans and null, which `readOptions` would drop: 2 becomes an option with the
 * id and label "2" and the value 2.
 */
function toOption(value: unknown): InteractionOption {
  const text = typeof value === 'string' ? value : firstText(JSON.stringify(value));
  return { id: text, label: text, value };
}
