/*
 * Shows the question whether a service may be used, and passes the answer on to the gateway. The
 * state in the address links the two requests: GET looks up the waiting consent with it and
 * changes nothing, and POST answers it. Both build their result with `page`, which escapes the
 * texts and adds the same headers to each answer.
 */
import type { Hono } from 'hono';
import { escapeHtml } from '#api/escape-html.ts';
import { Refused } from '../../http/routes.ts';
import { currentLanguage, say } from '../../texts/index.ts';
import { CONSENT_PATH, type Gateway } from './gateway.ts';

/**
 * The policy forbids scripts and frames, so no other site can put the buttons inside its own page.
 * `unsafe-inline` is needed for the style element. With `no-referrer`, browsers would send
 * `Origin: null` with the form.
 */
const HEADERS = {
  'Content-Type': 'text/html; charset=utf-8',
  'Cache-Control': 'no-store',
  'Referrer-Policy': 'same-origin',
  'Content-Security-Policy':
    "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; frame-ancestors 'none'",
};

const STYLE = `
  :root { color-scheme: light dark; font: 16px/1.5 system-ui, sans-serif }
  body { max-width: 26rem; margin: 15vh auto; padding: 0 1.5rem }
  h1 { font-size: 1.375rem }
  form { display: flex; gap: .75rem; margin-top: 2rem }
  button { font: inherit; padding: .5rem 1.25rem; border: 1px solid; border-radius: .5rem; cursor: pointer; background: none; color: inherit }
  button[value=yes] { background: CanvasText; color: Canvas }
`;

/**
 * The pages where users allow Quelix to use a service. Only someone who knows the address can
 * answer.
 */
export function addConsentPages(app: Hono, gateway: Gateway): void {
  const path = `${CONSENT_PATH}:state`;

  app.get(path, ({ req }) => {
    const consent = gateway.consent(req.param('state'));
    if (!consent)
      return page(say('This request has expired'), say('Start again in Quelix.'), '', 404);
    const { about } = gateway.services[consent.service] ?? {};
    const name = about?.displayName ?? '';
    // Joins the scopes of all the ways to sign in. Without any, the list of rights is empty.
    const scopes = about?.auth?.flatMap((option) => option.scopes ?? []) ?? [];
    return page(
      say('May Quelix use your {name}?', { name }),
      say('Your agents could then use it for {user}: {rights}.', {
        user: consent.account.email,
        rights: scopes.join(', '),
      }),
      `<form method="post">
        <button name="answer" value="yes">${say('Allow')}</button>
        <button name="answer" value="no">${say('Refuse')}</button>
      </form>`,
    );
  });
  app.post(path, async ({ req }) => {
    // Anything except `yes` refuses, also a missing answer.
    const isGiven = (await req.parseBody()).answer === 'yes';
    try {
      gateway.answerConsent(req.param('state'), isGiven);
    } catch (error) {
      // A refusal, such as for a request already answered, becomes a page with its status. Other
      // errors are passed on.
      if (!(error instanceof Refused)) throw error;
      return page(error.message, say('Start again in Quelix.'), '', error.status);
    }
    return isGiven
      ? page(say('Connected'), say('You can close this page and go back to Quelix.'))
      : page(say('Not connected'), say('Quelix may not use it. You can close this page.'));
  });
}

/**
 * `form` is inserted as markup without escaping, so it must not contain values from outside.
 */
function page(title: string, text: string, form = '', status = 200): Response {
  const html = `<!doctype html>
    <html lang="${currentLanguage()}" dir="auto">
      <meta name="viewport" content="width=device-width">
      <title>${escapeHtml(title)}</title>
      <style>${STYLE}</style>
      <h1>${escapeHtml(title)}</h1>
      <p>${escapeHtml(text)}</p>
      ${form}
    </html>`;
  return new Response(html, { status, headers: HEADERS });
}
