/** After this long without an answer, the cloud counts as unreachable. */
const ANSWER_LIMIT_MS = 30_000;

/** For requests that block the user until they are answered. */
export function answerInTime<Answer>(request: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(reject, ANSWER_LIMIT_MS, new Error('The cloud does not answer'));
    request.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
