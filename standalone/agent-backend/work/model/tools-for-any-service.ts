/*
 * Turns a tool's JSON schema, however it was written, into a description and one object schema
 * built from a few keywords. The schema is first read recursively: references are copied in or
 * kept as definitions, and keywords without a place in a plain schema become words in
 * descriptions. The alternatives at its top are then spread into a list of forms, whose properties
 * are merged into one object. Merging loses which arguments belong together, so that is added to
 * the description as text.
 */
import type { JSONSchema7 } from 'ai';
import { isRecord } from '#api/json.ts';
import type { Tool } from '../tools/tool.ts';

type Described = Pick<Tool, 'description' | 'schema'>;

/**
 * Describes a tool so that every service accepts it. One that doesn't would refuse the whole question.
 * Arguments must be a single object, so the description says which of them go together.
 */
export function plainTool({ description, schema: source }: Described): Described {
  const { schema, definitions } = readSchema(source);
  const forms = formsOf(schema, definitions);
  const properties = mergeProperties(
    forms.map((form) => form.properties),
    either,
  );
  // An argument that a single form can do without has to stay optional, or calls in that form
  // would be refused.
  const required = Object.keys(properties).filter((name) =>
    forms.every((form) => form.required?.includes(name)),
  );
  const words = [description, schema.description, sayForms(forms)];
  return {
    description: words.filter(Boolean).join('\n\n'),
    schema: {
      type: 'object',
      properties,
      ...(required.length > 0 && { required }),
      ...(Object.keys(definitions).length > 0 && { $defs: definitions }),
    } as JSONSchema7,
  };
}

/**
 * The definition just followed is left out of `others`, so one that leads back to itself ends the
 * search: its reference is no longer found and stands as a form of its own. Nested alternatives
 * become one flat list.
 */
function formsOf(schema: PlainSchema, definitions: Definitions): PlainSchema[] {
  const { $ref = '', anyOf } = schema;
  const { [$ref.replace('#/$defs/', '')]: found, ...others } = definitions;
  if (found) return formsOf(found, others);
  return anyOf?.flatMap((form) => formsOf(form, definitions)) ?? [schema];
}

/**
 * Loosens two schemas of an argument until either fits: the enums ["read"] and ["write"] become
 * ["read", "write"], while a string and an integer become an `anyOf` of two.
 */
function either(one: PlainSchema, other: PlainSchema): PlainSchema {
  if (JSON.stringify(one) === JSON.stringify(other)) return one;
  if (one.enum && other.enum) return { ...one, enum: [...new Set([...one.enum, ...other.enum])] };
  return { anyOf: [one, other].flatMap((form) => form.anyOf ?? [form]) };
}

/** Arguments that are the same in all forms go without saying. */
function sayForms(forms: PlainSchema[]): string {
  // Each argument becomes a text such as `path`, `text?` if it is optional, or `action: "read"` if
  // just one value is allowed. Where two forms share `path`, the result may be `{action: "read"}
  // or {action: "write", text?}`.
  const lists = forms.map(({ properties = {}, required = [] }) =>
    Object.entries(properties).map(([name, { enum: values }]) => {
      const value = values?.length === 1 ? `: ${JSON.stringify(values[0])}` : '';
      return `${name}${required.includes(name) ? '' : '?'}${value}`;
    }),
  );
  const said = lists.map((list, index) => {
    const own = list.filter((argument) => !lists.every((other) => other.includes(argument)));
    const description = forms[index]?.description;
    return `${description ? `${description}: ` : ''}{${own.join(', ')}}`;
  });
  const different = new Set(said);
  return different.size > 1 ? `Arguments that go together: ${[...different].join(' or ')}` : '';
}

/** A schema with only those keywords that every service accepts. */
interface PlainSchema {
  type?: string;
  /** Also says what the left-out keywords said. */
  description?: string;
  /** Only texts. */
  enum?: string[];
  properties?: Record<string, PlainSchema>;
  required?: string[];
  additionalProperties?: PlainSchema;
  items?: PlainSchema;
  /** Only stands beside `description`. */
  anyOf?: PlainSchema[];
  /** Stands alone. */
  $ref?: string;
}

type Definitions = Record<string, PlainSchema>;

/** How many characters of definitions are copied to where they are used. */
const MOST_COPIED = 10_000;
/** Tells a model nothing. Some libraries write such limits down for every number. */
const SILENT =
  /^(\$|x-|title:|definitions:|default: $|(minLength|minItems): 1$|(exclusiveM|m)inimum: 0$)|: (null|\[\]|-?9007199254740991)$/;

/**
 * Rewrites any schema. Many services and models know no references, so only large definitions, and
 * those that contain themselves, stay among the `definitions`.
 */
function readSchema(source: unknown): { schema: PlainSchema; definitions: Definitions } {
  const definitions: Definitions = {};
  const open = new Set<string>();
  let copied = 0;

  function read(schema: unknown): PlainSchema {
    if (!isRecord(schema)) return {};
    const { $ref, allOf, anyOf, oneOf, description, ...own } = schema;
    // The order matters, because the earlier schema wins where two set the same keyword. `oneOf`
    // is read like `anyOf`. The first entry is there even without a description, so `reduce` has
    // something to start with.
    return [
      typeof description === 'string' ? { description } : {},
      ...(typeof $ref === 'string' ? [follow($ref)] : []),
      ...[anyOf, oneOf].map((forms) => anyForm(listIn(forms).map(read))),
      readFields(own),
      ...listIn(allOf).map(read),
    ].reduce(both);
  }

  function readFields(schema: Record<string, unknown>): PlainSchema {
    const { type, properties, required, additionalProperties, items, ...more } = schema;
    const { const: only, enum: listed, ...others } = more;
    const values = only === undefined ? listIn(listed) : [only];
    const texts = values.filter((value) => typeof value === 'string');
    const noTexts = values.filter((value) => typeof value !== 'string' && value !== null);
    const fields: Record<string, PlainSchema> = {
      string: { ...(texts.length > 0 && { enum: texts }) },
      array: { items: read(items) },
      object: {
        ...(isRecord(properties) && { properties: readEach(properties) }),
        ...(listIn(required).length > 0 && { required: required as string[] }),
        ...(isRecord(additionalProperties) && { additionalProperties: read(additionalProperties) }),
      },
    };
    // Without a `type`, the other keywords tell it. The enum ["a", null] yields the types string
    // and null, and so an `anyOf` of {type: "string", enum: ["a"]} and {type: "null"}.
    const implied = properties || required ? 'object' : items ? 'array' : values.map(typeOf);
    const types = new Set(([type ?? implied].flat() as string[]).filter(isType));
    // Keeps the remaining keywords as words: `minimum: 1` and `maximum: 50` of an integer become
    // the description "(minimum: 1, maximum: 50)".
    const description = inWords({ ...(noTexts.length > 0 && { enum: noTexts }), ...others });
    return both(
      description ? { description } : {},
      anyForm([...types].map((one) => ({ type: one, ...fields[one] }))),
    );
  }

  function readEach(schemas: Record<string, unknown>): Record<string, PlainSchema> {
    return Object.fromEntries(Object.entries(schemas).map(([name, one]) => [name, read(one)]));
  }

  /** Returns the definition itself, or a reference within another one or once much was copied. */
  function follow(ref: string): PlainSchema {
    const target = findIn(source, ref);
    const name = ref.replace(/^#\/(\$defs|definitions)\//, '').replace(/\W+/g, '_');
    const isInside = open.has(ref);
    // Uses that stay references count as well. A definition of 6000 characters that is used twice
    // is copied the first time; the second use makes 12,000, so it goes among the definitions.
    copied += JSON.stringify(target ?? null).length;
    const isCopied = !isInside && copied <= MOST_COPIED;
    if (!isCopied && definitions[name]) return { $ref: `#/$defs/${name}` };
    // Holds the place while the definition is read. A reference to itself inside then finds an
    // entry and returns, where it would otherwise be followed without end.
    if (!isCopied) definitions[name] = {};
    open.add(ref);
    const found = read(target);
    if (!isInside) open.delete(ref);
    if (isCopied) return found;
    definitions[name] = found;
    return { $ref: `#/$defs/${name}` };
  }

  return { schema: read(source), definitions };
}

function anyForm(forms: PlainSchema[]): PlainSchema {
  return forms.length > 1 ? { anyOf: forms } : (forms[0] ?? {});
}

/** What holds if both schemas do. */
function both(one: PlainSchema, other: PlainSchema): PlainSchema {
  const { description: said, ...first } = one;
  const { description: alsoSaid, ...second } = other;
  // Two lists of alternatives aren't multiplied out: the second is said in words, while `merged`
  // keeps the first.
  const isConflict = first.anyOf && second.anyOf;
  const words = [said, alsoSaid, isConflict && inWords({ allOf: [second] })];
  const description = [...new Set(words)].filter(Boolean).join(' ');
  const rules = merged(first, second);
  if (!description) return rules;
  // A reference must stand alone, so beside a description it is wrapped in an `anyOf` of one.
  return { description, ...(rules.$ref ? { anyOf: [rules] } : rules) };
}

function merged(one: PlainSchema, other: PlainSchema): PlainSchema {
  if (isEmpty(other) || one.$ref) return one;
  if (isEmpty(one) || other.$ref) return other;
  if (one.anyOf && other.anyOf) return one;
  // Rules beside alternatives go into each of them: {anyOf: [A, B]} with C becomes A with C, or B
  // with C.
  if (one.anyOf) return { anyOf: one.anyOf.map((form) => both(form, other)) };
  if (other.anyOf) return { anyOf: other.anyOf.map((form) => both(one, form)) };
  const required = new Set([...(one.required ?? []), ...(other.required ?? [])]);
  return {
    ...other,
    ...one,
    ...((one.properties || other.properties) && {
      properties: mergeProperties([one.properties, other.properties], both),
    }),
    ...(required.size > 0 && { required: [...required] }),
  };
}

/** `merge` combines schemas of the same name. */
function mergeProperties(
  all: PlainSchema['properties'][],
  merge: typeof both,
): Record<string, PlainSchema> {
  // A Map, because a plain object would find an inherited value for an argument called
  // "constructor".
  const whole = new Map<string, PlainSchema>();
  for (const [name, schema] of all.flatMap((one = {}) => Object.entries(one))) {
    const before = whole.get(name);
    whole.set(name, before ? merge(before, schema) : schema);
  }
  return Object.fromEntries(whole);
}

/** Says what some services refuse to read. */
function inWords(keywords: Record<string, unknown>): string {
  const said = Object.entries(keywords)
    .map(([name, value]) => `${name}: ${typeof value === 'string' ? value : JSON.stringify(value)}`)
    .filter((words) => !SILENT.test(words));
  return said.length > 0 ? `(${said.join(', ')})` : '';
}

/** Finds what a reference such as "#/$defs/Page" means. */
function findIn(source: unknown, ref: string): unknown {
  // Other documents aren't fetched: such a reference is read as a schema that allows everything.
  if (!ref.startsWith('#')) return undefined;
  // `~1` has to go first: "~01" stands for "~1" and would become "/" the other way round.
  const path = ref
    .split('/')
    .slice(1)
    .map((step) => step.replaceAll('~1', '/').replaceAll('~0', '~'));
  // `Object` turns a missing step into an empty object, so a dead reference gives undefined
  // instead of throwing.
  return path.reduce<unknown>((found, step) => Object(found)[step], source);
}

/** Some servers make up others, such as "any". */
function isType(name: string): boolean {
  return /^(string|number|integer|boolean|array|object|null)$/.test(name);
}

function typeOf(value: unknown): string {
  return value === null ? 'null' : typeof value;
}

function listIn(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

function isEmpty(schema: PlainSchema): boolean {
  return Object.keys(schema).length === 0;
}
