/*
 * Checks that `plainTool` turns varied JSON schemas into a simpler form and puts into words some
 * of what that form leaves out. The table compares the whole resulting tool, description included,
 * for one schema per row. The last test looks only at size, with definitions that would explode if
 * each use were written out.
 */
import type { JSONSchema7 } from 'ai';
import { expect, test } from 'vitest';
import { plainTool } from './tools-for-any-service.ts';

const text = { type: 'string' };
/**
 * The cast lets rows hold schemas that the type forbids, such as the type `any`.
 */
const plain = (schema: object) =>
  plainTool({ description: 'Brews.', schema: schema as JSONSchema7 });

// Columns: case, given schema, expected fields, and text expected after the description. For
// alternatives, only what each of them requires stays required: `do` is in both actions, `kind` in
// one, so the text shows `kind` and `at?` instead. Limits such as `maximum: 9` move into the
// property's description. A mixed enum splits by type: the strings keep theirs, while 3 becomes a
// number with a hint. The properties called `type` and `toString` check that such names aren't
// mistaken for keywords or inherited members.
test.each<[string, object, object, string?]>([
  ['nothing', {}, {}],
  [
    'a type of its own',
    { properties: { kind: { type: 'any', default: '' } } },
    { properties: { kind: {} } },
  ],
  [
    'one of several actions',
    {
      anyOf: [
        { properties: { do: { const: 'brew' }, kind: text }, required: ['do', 'kind'] },
        {
          properties: { do: { const: 'stop' }, at: text },
          required: ['do'],
          description: 'Ends it',
        },
      ],
    },
    {
      properties: { do: { type: 'string', enum: ['brew', 'stop'] }, kind: text, at: text },
      required: ['do'],
    },
    'Arguments that go together: {do: "brew", kind} or Ends it: {do: "stop", at?}',
  ],
  [
    'either of two arguments, but not both',
    {
      type: 'object',
      properties: { id: text, name: text, cups: { type: 'number', maximum: 9, default: 2 } },
      required: ['cups'],
      oneOf: [{ required: ['id'] }, { required: ['name'] }],
      not: { required: ['id', 'name'] },
    },
    {
      properties: {
        id: text,
        name: text,
        cups: { type: 'number', description: '(maximum: 9, default: 2)' },
      },
      required: ['cups'],
    },
    '(not: {"required":["id","name"]})\n\nArguments that go together: {id, name?} or {id?, name}',
  ],
  [
    'a definition that others extend',
    {
      allOf: [{ $ref: '#/definitions/Cup' }, { properties: { cup: { description: 'Mine' } } }],
      definitions: {
        Cup: { properties: { cup: { $ref: '#/definitions/Size' } }, required: ['cup'] },
        Size: { enum: ['small', 'large', 3, null], title: 'Size' },
      },
    },
    {
      properties: {
        cup: {
          description: '(enum: [3]) Mine',
          anyOf: [
            { type: 'string', enum: ['small', 'large'] },
            { type: 'number' },
            { type: 'null' },
          ],
        },
      },
      required: ['cup'],
    },
  ],
  [
    'a type beside alternatives, and several types',
    {
      type: 'object',
      properties: {
        type: { type: 'string', anyOf: [{ format: 'date' }, { enum: ['now'] }] },
        toString: { type: ['array', 'null'], description: 'Words', minItems: 1 },
      },
    },
    {
      properties: {
        type: {
          anyOf: [
            { type: 'string', description: '(format: date)' },
            { type: 'string', enum: ['now'] },
          ],
        },
        toString: { description: 'Words', anyOf: [{ type: 'array', items: {} }, { type: 'null' }] },
      },
    },
  ],
  [
    'a definition that contains itself',
    {
      properties: { leaf: { $ref: '#/$defs/Leaf' } },
      $defs: { Leaf: { properties: { next: { $ref: '#/$defs/Leaf', description: 'Beside it' } } } },
    },
    {
      properties: {
        leaf: {
          type: 'object',
          properties: { next: { description: 'Beside it', anyOf: [{ $ref: '#/$defs/Leaf' }] } },
        },
      },
      $defs: {
        Leaf: {
          type: 'object',
          properties: { next: { description: 'Beside it', anyOf: [{ $ref: '#/$defs/Leaf' }] } },
        },
      },
    },
  ],
])('a tool that takes %s', (_, schema, expected, said) => {
  // An object type and empty properties are expected even of an empty schema, so rows list only
  // what differs from that. `toEqual` ignores keys whose value is undefined.
  expect(plain(schema)).toEqual({
    description: ['Brews.', said].filter(Boolean).join('\n\n'),
    schema: { type: 'object', properties: {}, ...expected },
  });
});

test('definitions that use each other many times stay small', () => {
  // Each definition uses the next one twice, so writing out all uses doubles the amount at each
  // step: 2 of `d1`, 4 of `d2`, 1024 of `d10`.
  const uses = (next: number) => ({ $ref: `#/$defs/d${next}` });
  const definitions = Array.from({ length: 50 }, (_, index) => [
    `d${index}`,
    { properties: { left: uses(index + 1), right: uses(index + 1) } },
  ]);
  // The schema itself is only a reference to `d0`, so the definitions are reached through the root
  // as well.
  const { schema } = plain({ ...uses(0), $defs: Object.fromEntries(definitions) });
  // The bound leaves about 1000 characters for each of the 50 definitions, which allows some
  // repetition but no doubling along the chain.
  expect(JSON.stringify(schema).length).toBeLessThan(50_000);
});
