/** Tells screens that show a project's runs to refresh. */
export const DURABLE_RUN_STATUS_EVENT = 'quelix:durable-run-status-changed';

export function notifyDurableRunStatusChanged(projectId: string): void {
  window.dispatchEvent(new CustomEvent(DURABLE_RUN_STATUS_EVENT, { detail: { projectId } }));
}
