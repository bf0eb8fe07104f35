import { say } from '../../../texts/index.ts';
import {
  messageIn,
  parameterIn,
  parsed,
  statusMeant,
  waitIn,
} from '../failures/meaning-of-refusals.ts';
import { withoutKey } from '../failures/secrets-in-failures.ts';
import { answeredInPlaceOf, tellingReason } from '../failures/unreachable.ts';
import { isWebPage, titleOf } from '../failures/web-page-instead.ts';
import { WebPageAnswered } from './providers.ts';

interface FailureDetails {
  refused?: ModelFailed['refused'];
  parameter?: ModelFailed['parameter'];
  repeat?: ModelFailed['repeat'];
  /** How long the service wants to be left alone, if it says so. */
  waitMs?: number;
  isPassing?: ModelFailed['isPassing'];
  isOverloaded?: ModelFailed['isOverloaded'];
  isUnreachable?: ModelFailed['isUnreachable'];
  /** What the user can change in the model's settings. */
  advice?: string;
  /** Set if the reason says that already. */
  settings?: ModelFailed['settings'];
  refusedKey?: ModelFailed['refusedKey'];
}

/** Why a question wasn't answered. The message is for the user. */
export class ModelFailed extends Error {
  /** What the service refused: the question's length, or the question itself. */
  readonly refused: 'length' | 'question' | null;
  /** What the service says that the refusal is about, apart from its message. */
  readonly parameter: string;
  /**
   * Whether the same question may be answered later: a few attempts show it, or the service only
   * needs time.
   */
  readonly repeat: 'a few times' | 'until answered' | null;
  /** Whether the refusal says nothing about the next questions. */
  readonly isPassing: boolean;
  /** Whether the service is there, but has too much to do. */
  readonly isOverloaded: boolean;
  /** Whether nobody has answered at its address. */
  readonly isUnreachable: boolean;
  readonly waitMs?: number;
  /** The service's own words, if it accepts no requests with this key. */
  readonly refusedKey?: { status: 401 | 403; reason: string };
  /** The settings that the user should check. */
  readonly settings?: 'models';

  constructor(
    /** The message without the advice. */
    readonly reason: string,
    {
      refused = null,
      parameter = '',
      repeat = null,
      isPassing = repeat !== null,
      isOverloaded = false,
      isUnreachable = false,
      waitMs,
      advice = '',
      settings = advice ? 'models' : undefined,
      refusedKey,
    }: FailureDetails = {},
  ) {
    super(`${reason} ${advice}`.trim());
    this.refused = refused;
    this.parameter = parameter;
    this.repeat = repeat;
    this.isPassing = isPassing;
    this.isOverloaded = isOverloaded;
    this.isUnreachable = isUnreachable;
    this.waitMs = waitMs;
    this.refusedKey = refusedKey;
    this.settings = settings;
  }
}

const TOO_LONG =
  /context.{0,20}(length|window|size)|(input|prompt) length|(?<!max\w*tokens\W+is )too (long|large|many tokens)|maximum.{0,30}tokens|token limit/i;

/** Refused for what somebody said or showed, not for how it was sent. */
const INDECENT = /content.{0,15}(filter|policy)|safety|moderation/i;

const LACKS_TOOLS = /(does(n't| not)|endpoints found that) support tool/i;

const OVERLOADED = [502, 503, 529];

/** Why an answer broke off, where nobody said it. */
const SAYS_NOTHING = /without a finish|terminated|other side closed|ECONNRESET/i;

/** Turns whatever was thrown, or arrived within an answer, into words for the user. */
export async function explainFailure(
  error: unknown,
  { model, key }: { model: string; key?: string },
): Promise<ModelFailed> {
  const { APICallError } = await import('ai');
  const call = APICallError.isInstance(error) ? error : null;
  const details = call ? parsed(call.responseBody) : detailsOf(error);
  // When an answer breaks off, its status is still 200.
  const given = call && call.statusCode !== 200 ? call.statusCode : undefined;
  const unreachable = call && call.statusCode === undefined ? tellingReason(error) : null;
  const said = messageIn(details) || unreachable || reasonOf(error) || `HTTP ${given}`;
  const reason = withoutKey(said, key);
  const status = statusMeant(given, details, reason);
  const host = call ? new URL(call.url).host : '';
  const failed = (text: Parameters<typeof say>[0], more: FailureDetails) =>
    new ModelFailed(say(text, { model, reason, host }), more);

  if (error instanceof WebPageAnswered) {
    return failed('The address of {model} is that of a web page, not of a service for programs.', {
      advice: say('Complete it in Settings > Models.'),
    });
  }
  if (call && call.statusCode === undefined) {
    const text = unreachable
      ? "{model} can't be reached at {host} ({reason})."
      : "{model} can't be reached at {host}.";
    return failed(text, {
      repeat: 'a few times',
      isUnreachable: true,
      advice: say('Is it running? Its address is in Settings > Models.'),
    });
  }
  if (LACKS_TOOLS.test(reason)) {
    return failed(
      "{model} answers, but it calls no tools. Agents can't work without them: choose another model.",
      { settings: 'models' },
    );
  }
  const waitMs = waitIn(call?.responseHeaders, call?.responseBody);
  const isTooLong = (status === 429 ? /too large/i : TOO_LONG).test(reason);
  const refused = isTooLong ? 'length' : 'question';
  switch (status) {
    case 401:
    case 403:
      // A web page comes from a company's proxy, for example, and not from the service.
      if (typeof details === 'string' && isWebPage(details)) {
        const page = withoutKey(titleOf(details), key) || `HTTP ${status}`;
        return new ModelFailed(answeredInPlaceOf(host, page));
      }
      return failed('The service of {model} refused the key ({reason}).', {
        advice: say('Check it in Settings > Models.'),
        refusedKey: { status, reason },
      });
    case 402:
      return failed('{model} failed: {reason}', {});
    case 404:
    case 405:
      return failed("The service doesn't know {model} ({reason}).", {
        advice: say('Check its name and address in Settings > Models.'),
      });
    case 429:
      return failed(
        'The service of {model} takes no more requests now ({reason}).',
        // Waiting doesn't help if the question alone exceeds what the service takes in a minute.
        isTooLong ? { refused: 'length' } : { repeat: 'until answered', waitMs },
      );
    case undefined:
      return failed(
        SAYS_NOTHING.test(reason)
          ? '{model} broke off its answer.'
          : '{model} broke off its answer: {reason}',
        isTooLong
          ? { refused }
          : // Without the service's own words, only the connection has failed.
            { refused: details ? refused : null, repeat: 'a few times' },
      );
    default: {
      const isOutage = status > 500 || status === 408 || status === 409;
      return failed('{model} failed: {reason}', {
        refused: isOutage ? null : refused,
        parameter: parameterIn(details),
        // Some services answer 500 both when they are broken and when they can't take a question.
        repeat: isOutage || status === 500 ? 'a few times' : null,
        isPassing: INDECENT.test(reason) || undefined,
        isOverloaded: OVERLOADED.includes(status),
        waitMs,
      });
    }
  }
}

/** What the service sent within an answer. */
function detailsOf(error: unknown): unknown {
  if (!(error instanceof Error)) return error;
  return 'value' in error ? error.value : null;
}

function reasonOf(error: unknown): string {
  const sent = detailsOf(error);
  if (sent || !(error instanceof Error)) return JSON.stringify(sent);
  return error.cause instanceof Error ? reasonOf(error.cause) : error.message;
}
