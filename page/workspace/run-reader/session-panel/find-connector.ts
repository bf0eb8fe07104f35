/*
 * Guesses which connector a tool call went through, by comparing the call's toolkit, method and
 * text with the names and actions of the connectors. Each connector gets a score, and just a clear
 * winner is taken. The results are remembered by the call's last node, so a call that gains a node
 * is matched again.
 */
import type { GatewayProvider } from '#api/connector-gateway.ts';
import type { ActivityNode } from '#page/run-engine/events/index.ts';
import { CONNECTOR_GATEWAY, normalizeToolkitName, toConnectorKey } from './names.ts';
import type { SessionToolCall } from './tool-calls.ts';

/** How much of a call's text is searched for names, in characters. */
const SEARCHED_LENGTH = 2000;

type Connectors = readonly GatewayProvider[];
const found = new WeakMap<ActivityNode, { among: Connectors; connector?: GatewayProvider }>();

/** Returns the connector that a call used, if its names and text match one better than all others. */
export function findConnector(
  call: SessionToolCall,
  connectors: Connectors,
): GatewayProvider | undefined {
  const last = call.nodes.at(-1);
  if (!last || connectors.length === 0) return undefined;
  let result = found.get(last);
  // Connectors are compared by identity, so a new array makes the result stale even if its
  // contents are equal. A call without a match is remembered too.
  if (result?.among !== connectors) {
    result = { among: connectors, connector: matchConnector(call, connectors) };
    found.set(last, result);
  }
  return result.connector;
}

function matchConnector(call: SessionToolCall, connectors: Connectors) {
  // The text is cut before it is normalized, and the input comes first, so a long input leaves no
  // room for the output.
  const keys = {
    tool: toConnectorKey(call.toolkitName),
    method: normalizeToolkitName(call.method),
    text: normalizeToolkitName(`${call.input}\n${call.output}`.slice(0, SEARCHED_LENGTH)),
  };
  const [best, second] = connectors
    .map((connector) => ({ connector, score: scoreConnectorMatch(keys, connector) }))
    .sort((one, other) => other.score - one.score);
  // A tie proves nothing: two connectors named in the text both score 50, and neither is taken. A
  // lone connector needs more than 0.
  if (best && best.score > (second?.score ?? 0)) return best.connector;
  // The gateway's own name says nothing about the service behind it, but with one connector there
  // is no doubt.
  const isGateway = normalizeToolkitName(call.toolkitName) === CONNECTOR_GATEWAY;
  return isGateway && connectors.length === 1 ? connectors[0] : undefined;
}

interface CallKeys {
  tool: string;
  method: string;
  text: string;
}

function scoreConnectorMatch({ tool, method, text }: CallKeys, connector: GatewayProvider) {
  const { service, displayName, connection, actions = [] } = connector;
  // Empty names must go, because any text includes an empty one.
  const names = [service, displayName, connection?.connectionName]
    .map(toConnectorKey)
    .filter(Boolean);
  // Short names would turn up inside other words by chance. One of three letters counts in a
  // toolkit or method, but not in free text, which needs four.
  const isNamed = (minimum: number, fits: (name: string) => boolean) =>
    names.some((name) => name.length >= minimum && fits(name));
  // The rules run from the strongest evidence to the weakest, and the first that fits sets the
  // score.
  if (names.includes(tool)) return 100;
  if (tool && isNamed(3, (name) => name.includes(tool) || tool.includes(name))) return 90;
  if (isNamed(3, (name) => method.includes(name))) return 80;
  const actionKeys = actions.flatMap(({ id, name }) => [id, name].map(normalizeToolkitName));
  if (method && actionKeys.includes(method)) return 70;
  // Either may contain the other: the method send_mail is close to an action gmail_send_mail.
  const isClose = (key: string) =>
    key.length >= 4 && (key.includes(method) || method.includes(key));
  if (method && actionKeys.some(isClose)) return 60;
  return isNamed(4, (name) => text.includes(name)) ? 50 : 0;
}
