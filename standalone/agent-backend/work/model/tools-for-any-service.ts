import type { JSONSchema7 } from 'ai';
import type { Tool } from '../tools/tool.ts';
import { type Definitions, mergeProperties, type PlainSchema, readSchema } from './plain-schema.ts';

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

function formsOf(schema: PlainSchema, definitions: Definitions): PlainSchema[] {
  const { $ref = '', anyOf } = schema;
  const { [$ref.replace('#/$defs/', '')]: found, ...others } = definitions;
  if (found) return formsOf(found, others);
  return anyOf?.flatMap((form) => formsOf(form, definitions)) ?? [schema];
}

function either(one: PlainSchema, other: PlainSchema): PlainSchema {
  if (JSON.stringify(one) === JSON.stringify(other)) return one;
  if (one.enum && other.enum) return { ...one, enum: [...new Set([...one.enum, ...other.enum])] };
  return { anyOf: [one, other].flatMap((form) => form.anyOf ?? [form]) };
}

/** Arguments that are the same in all forms go without saying. */
function sayForms(forms: PlainSchema[]): string {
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
