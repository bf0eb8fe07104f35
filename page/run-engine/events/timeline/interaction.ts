/*
 * Builds the node for a question or approval, whose details may lie at the top level of the data
 * or inside `request` or `prompt`. `buildInteraction` takes the status from its caller and
 * collects the prompt, the reply and the options through helpers. `interactionIdOf` is exported so
 * that a human reply finds its id by the same rules as the request.
 */
import { isRecord } from '#api/json.ts';
import { asRecord, firstText, type JsonRecord } from '#page/foundation/json-value.ts';
import type { InteractionNode, InteractionNodeStatus, NodeBase } from './node.ts';
import { read, readIn } from './text.ts';

const PROMPT = ['content', 'text', 'message', 'question', 'title', 'description', 'reason'];
const RESPONSE = ['reply', 'response', 'answer', 'content', 'text', 'decision', 'result'];

export function buildInteraction(
  base: NodeBase,
  data: JsonRecord,
  status: InteractionNodeStatus,
): InteractionNode {
  const request = asRecord(data.request ?? data.prompt);
  // The first value that isn't null or undefined wins, even if it is blank. It may be a text or a
  // record; `textIn` handles both, while `chosenOptions` needs a record.
  const reply = data.decision ?? data.response ?? data.reply;
  const defaultType = base.eventType.startsWith('approval.') ? 'approval' : 'question';
  // `request.question` is tried before the general list, in which "content" comes earlier. A
  // request with the content "Details" and the question "Deploy?" therefore gives "Deploy?".
  const prompt =
    read(data, 'question', 'content', 'notice', 'answer') ||
    read(request, 'question') ||
    textIn(data.request, PROMPT) ||
    textIn(data.prompt, PROMPT);
  return {
    kind: 'interaction',
    interactionId: interactionIdOf(data),
    stepId: read(data, 'step_id', 'stepId') || undefined,
    interactionType: read(data, 'interaction_type', 'interactionType') || defaultType,
    status,
    prompt: prompt || undefined,
    response: textIn(reply, RESPONSE) || undefined,
    responseOptionIds: chosenOptions(reply),
    agentName: readIn([data, request], 'agent_name', 'agentName', 'agent'),
    options: optionsOf(data.options),
    ...base,
  };
}

export function interactionIdOf(data: JsonRecord): string | undefined {
  const keys = ['interaction_id', 'interactionId', 'approval_id', 'approvalId'];
  return readIn([data, asRecord(data.request), asRecord(data.prompt)], ...keys);
}

/** Returns the first of these fields that isn't blank, or the value itself if it is a text. */
function textIn(value: unknown, keys: string[]): string {
  return isRecord(value) ? read(value, ...keys) : firstText(value);
}

const CHOICES = [
  'option_ids',
  'optionIds',
  'selected_option_ids',
  'selectedOptionIds',
  'selected_ids',
  'selectedIds',
];

/**
 * Merges single ids and lists under several spellings, in that order and without duplicates:
 * `option_id` "a" with `option_ids` ["a", "b"] gives ["a", "b"]. Returns undefined when nothing
 * was chosen.
 */
function chosenOptions(reply: unknown): string[] | undefined {
  if (!isRecord(reply)) return undefined;
  const lists = CHOICES.map((key) => reply[key]).filter(Array.isArray);
  const ids = [reply.option_id, reply.optionId, ...lists.flat()].map((id) => firstText(id));
  const chosen = new Set(ids.filter(Boolean));
  return chosen.size > 0 ? [...chosen] : undefined;
}

function optionsOf(value: unknown): InteractionNode['options'] {
  if (!Array.isArray(value)) return undefined;
  const options = value.flatMap((item, index) => {
    if (typeof item === 'string') return item.trim() ? [{ id: item, label: item }] : [];
    const option = asRecord(item);
    const label = read(option, 'label', 'title', 'value', 'id');
    // An option without an id gets its position in the original list, so skipped entries don't
    // shift it: { label: "No" } in second place gets the id "1". { value: "yes" } uses "yes" for
    // both id and label.
    const id = read(option, 'id', 'option_id', 'value') || String(index);
    return label ? [{ id, label, description: read(option, 'description') || undefined }] : [];
  });
  return options.length > 0 ? options : undefined;
}
