import PostalMime, { decodeWords } from 'postal-mime';

const SHOWN_HEADERS = ['from', 'to', 'cc', 'date', 'subject'];
/** They would only hide the words of a mail that has no plain text. */
const LOOKS = /<(style|script|head)\b.*?<\/\1>|<!--.*?-->|\s(style|class|width|height)="[^"]*"/gis;

/** Returns what a saved mail says, and the files that came with it. */
export async function readMail(bytes: Buffer) {
  const { headers, text, html = '', attachments } = await PostalMime.parse(bytes);
  const shown = headers.filter(({ key }) => SHOWN_HEADERS.includes(key));
  const lines = shown.map(({ originalKey, value }) => `${originalKey}: ${decodeWords(value)}`);
  return {
    text: [...lines, '', text?.trim() || html.replace(LOOKS, '').trim()].join('\n'),
    attached: attachments.map(({ filename, content }) => ({
      name: filename ?? '',
      content: Buffer.from(content as ArrayBuffer),
    })),
  };
}
