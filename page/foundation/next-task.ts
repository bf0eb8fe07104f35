/** Calls `run` after the page has had a turn, sooner than a timer would. Returns a function that cancels it. */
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
