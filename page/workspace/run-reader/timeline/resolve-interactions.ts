/*
 * Folds what a run's nodes say about one question, namely repeated requests, resolutions and the
 * user's replies, into a single node in the place of the request. Nodes are grouped by
 * `interactionId`, and each group has to agree on one request and one outcome before they are
 * joined. The results are collected in a map and applied together at the end, so the input nodes
 * aren't altered.
 */
import { joinList } from '#page/foundation/texts/formats.ts';
import {
  type InteractionNode,
  isChatStep,
  type MessageNode,
} from '#page/run-engine/events/index.ts';
import { applyChanges, type NodeChanges, type RunNodes } from './node-changes.ts';

interface Exchange {
  requests: InteractionNode[];
  /** Answers, and events that withdraw a question. */
  resolutions: InteractionNode[];
  /** Answers as the user's messages. */
  replies: MessageNode[];
}

/** Joins questions with their answers. Contradictory events stay separate. */
export function resolveInteractionRequests(nodes: RunNodes): RunNodes {
  const changes: NodeChanges = new Map();
  for (const { requests, resolutions, replies } of exchangesIn(nodes)) {
    const request = findRequest(requests);
    if (!request) continue;
    // Duplicates go even if the answers turn out to contradict each other and stay separate.
    for (const other of requests) if (other !== request) changes.set(other, null);
    const resolution = readResolution(request, resolutions, replies);
    if (!resolution) continue;
    changes.set(request, { ...request, ...resolution, requestEventId: request.eventId });
    for (const answer of [...resolutions, ...replies]) changes.set(answer, null);
  }
  return applyChanges(nodes, changes);
}

function exchangesIn(nodes: RunNodes): Iterable<Exchange> {
  const exchanges = new Map<string, Exchange>();
  for (const node of nodes) {
    const isReply = node.kind === 'message' && node.role === 'user' && node.interactionResponse;
    // Without an id there is nothing to join by, so such a node passes through unchanged.
    if ((node.kind !== 'interaction' && !isReply) || !node.interactionId) continue;
    const exchange = exchanges.get(node.interactionId) ?? {
      requests: [],
      resolutions: [],
      replies: [],
    };
    exchanges.set(node.interactionId, exchange);
    if (node.kind === 'message') exchange.replies.push(node);
    else if (node.status === 'requested') exchange.requests.push(node);
    else exchange.resolutions.push(node);
  }
  return exchanges.values();
}

/** The same question may appear as an event and as a step of the chat. */
function findRequest(requests: InteractionNode[]): InteractionNode | undefined {
  const steps = requests.filter(isChatStep);
  const events = requests.filter((request) => !isChatStep(request));
  // Events are compared with events and steps with steps, never across, so a step may word the
  // question differently. If both exist, the event is kept.
  const isClear = [steps, events].every((group) =>
    isSame(group, ({ interactionType, prompt, agentName, options }) =>
      JSON.stringify([interactionType, prompt, agentName, options]),
    ),
  );
  return isClear ? (events[0] ?? steps[0]) : undefined;
}

function readResolution(
  request: InteractionNode,
  resolutions: InteractionNode[],
  replies: MessageNode[],
): Partial<InteractionNode> | undefined {
  const textOf = (resolution: InteractionNode) => getInteractionResponseText(resolution, request);
  // An empty list passes as well, so either kind of answer may be missing.
  const isClear =
    isSame(resolutions, (one) => `${one.status}:${textOf(one)}`) &&
    isSame(replies, ({ content }) => content.trim());
  const [resolution] = resolutions;
  const [reply] = replies;
  if (!isClear || !(resolution || reply)) return undefined;

  const said = reply?.content.trim() ?? '';
  if (!resolution) {
    return { status: 'responded', response: said || undefined, resolutionEventId: reply?.eventId };
  }
  const { status, responseOptionIds, eventId: resolutionEventId } = resolution;
  const text = textOf(resolution);
  // A reply goes only with `responded`. `Tea` after an expiry stays separate, and so does `Tea`
  // beside a resolution that says `Coffee`; a resolution without text takes the reply's words.
  if (reply && (status !== 'responded' || (text && text !== said))) return undefined;
  return { status, response: text || said || undefined, responseOptionIds, resolutionEventId };
}

function getInteractionResponseText(
  { responseOptionIds = [], response = '' }: InteractionNode,
  { options = [] }: InteractionNode,
): string {
  const chosen = responseOptionIds.map((id) => options.find((option) => option.id === id)?.label);
  // One unknown option id is enough to fall back to the plain response, so a partial list of
  // labels is never shown.
  const isKnown = chosen.length > 0 && chosen.every((label) => label !== undefined);
  return isKnown ? joinList(chosen) : response.trim();
}

function isSame<Item>(items: Item[], textOf: (item: Item) => string): boolean {
  return new Set(items.map(textOf)).size <= 1;
}
