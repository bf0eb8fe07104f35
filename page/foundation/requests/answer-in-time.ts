/** A cloud that says nothing for so long has gone away. */
const ANSWER_LIMIT_MS = 30_000;

/** For what the user waits for and can't leave. */
export function answerInTime<Answer>(request: Promise<Answer>): Promise<Answer> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(reject, ANSWER_LIMIT_MS, new Error('The cloud does not answer'));
    request.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
