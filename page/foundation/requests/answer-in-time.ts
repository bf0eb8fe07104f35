/** After this long without an answer, a service counts as unreachable. */
const ANSWER_LIMIT_MS = 30_000;

/** For requests that block the user until they are answered. */
export function answerInTime<Answer>(
  request: Promise<Answer>,
  limit = ANSWER_LIMIT_MS,
): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      // Like those of the browser, its message isn't meant for the user.
      reject(new DOMException('The service does not answer', 'TimeoutError'));
    }, limit);
    request.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
