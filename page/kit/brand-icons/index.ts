/*
 * Finds the picture of a service by its name. Some pictures are also exported directly, for
 * callers that want a certain one.
 */
import cursor from './cursor.svg';
import github from './github.svg';
import gmail from './gmail.svg';
import googleCalendar from './google-calendar.svg';
import lark from './lark.svg';
import linkedin from './linkedin.svg';
import notion from './notion.svg';
import rag from './rag.svg';
import reddit from './reddit.svg';
import slack from './slack.svg';
import telegram from './telegram.svg';
import vscode from './vscode.svg';
import whatsapp from './whatsapp.svg';
import x from './x.svg';

export { default as CONNECTOR_DOT_ICON } from './connector-dot.svg';
export {
  cursor as CURSOR_ICON,
  lark as LARK_ICON,
  slack as SLACK_ICON,
  telegram as TELEGRAM_ICON,
  vscode as VSCODE_ICON,
  whatsapp as WHATSAPP_ICON,
};

/**
 * Keys must be in lower case and without outer spaces, because the lookup brings the name into
 * that form first. A service with several spellings needs a key for each: `X(Twitter)` becomes
 * `x(twitter)` and finds the same picture as `twitter`.
 */
const PICTURES = new Map([
  ['notion', notion],
  ['slack', slack],
  ['google calendar', googleCalendar],
  ['gmail', gmail],
  ['google gmail', gmail],
  ['linkedin', linkedin],
  ['lark', lark],
  ['rag', rag],
  ['telegram', telegram],
  ['whatsapp', whatsapp],
  ['x', x],
  ['x(twitter)', x],
  ['twitter', x],
  ['reddit', reddit],
  ['github', github],
  ['cursor', cursor],
  ['vs code', vscode],
  ['vscode', vscode],
]);

/** The address of the picture for the service that a connector or tool reaches, if there is one. */
export function brandIconFor(name: string): string | undefined {
  return PICTURES.get(name.trim().toLowerCase());
}
