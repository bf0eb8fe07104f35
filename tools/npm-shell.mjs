/**
 * npm runs scripts in a shell, and a shell that is told to end doesn't tell its program. Without this,
 * ending `npm start` would leave the application running.
 */
export function endWithNpm() {
  if (!process.env.npm_lifecycle_event) return;
  const shell = process.ppid;
  const watch = setInterval(() => {
    if (process.ppid === shell) return;
    clearInterval(watch);
    process.kill(process.pid, 'SIGTERM');
  }, 500);
  watch.unref();
}
