/** Runs something as soon as the page has had a turn; returns what keeps it from running. */
export function scheduleNextTask(run: () => void): () => void {
  const { port1, port2 } = new MessageChannel();
  const close = () => port1.close();
  port1.onmessage = () => {
    close();
    run();
  };
  port2.postMessage(null);
  return close;
}
