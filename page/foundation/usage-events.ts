/**
 * Passes named usage events from the track functions to the listeners that are attached. Each
 * track function puts its arguments into a properties object and calls emitAppEvent, which adds
 * the time and calls the listeners synchronously, in the order they were added. The set of
 * listeners is module state shared by all importers. Nothing is queued, so a listener hears only
 * events sent after it has subscribed.
 */
type Properties = Record<string, unknown>;

interface AppEvent {
  name: string;
  properties: Properties;
  /** Epoch milliseconds. */
  timestamp: number;
}

type AppEventListener = (event: AppEvent) => void;
const appEventListeners = new Set<AppEventListener>();

/** Where a usage reporter attaches; without one, events are dropped. Returns a function that detaches it. */
export function subscribeAppEvents(listener: AppEventListener): () => void {
  // A Set holds a function once: a listener subscribed twice is called once per event, and the
  // first detach removes it for both subscribers.
  appEventListeners.add(listener);
  return () => void appEventListeners.delete(listener);
}

function emitAppEvent(name: string, properties: Properties): void {
  // The listeners all get this one object, so a change that one makes to it is seen by those after
  // it.
  const event: AppEvent = { name, properties, timestamp: Date.now() };
  for (const listener of appEventListeners) {
    // The try sits inside the loop, so a throw ends only that listener's turn and never reaches
    // the code that tracked the event.
    try {
      listener(event);
    } catch (error) {
      console.error(`[appEvents] listener failed for ${name}:`, error);
    }
  }
}

export const trackUserIdentityAvailable = (user: {
  id: number | null;
  email: string | null;
  username: string | null;
}) => emitAppEvent('user_identity_available', user);

export const trackUserSessionCleared = () => emitAppEvent('user_session_cleared', {});

export const trackAppLaunchFailed = (reason: 'install_error') =>
  emitAppEvent('app_launch_failed', { reason });

/**
 * The type does not tie a number to a name, so callers must pair `step_id` and `step_name`
 * themselves.
 */
export const trackOnboardingStepCompleted = (
  step:
    | { step_id: 1 | 2 | 3; step_name: 'language' | 'theme' | 'background' }
    | { step_id: `install:${string}`; phase: 'installation' },
) => emitAppEvent('onboarding_step_completed', step);

export const trackSigninFailed = (failure: {
  reason: 'rejected' | 'stack_error' | 'user_fetch_error';
  method: 'stack' | 'token';
}) => emitAppEvent('signin_failed', failure);

export const trackSignupFailed = (reason: 'validation' | 'request_error') =>
  emitAppEvent('signup_failed', { reason });

/**
 * `more` is spread last, so a `feature` key in it would replace the argument. ('triggers', {
 * action: 'create' }) gives { feature: 'triggers', action: 'create' }.
 */
export const trackFeatureUsed = (
  feature: 'multi_agent' | 'triggers' | 'skills',
  more: Properties = {},
) => emitAppEvent('feature_used', { feature, ...more });

export const trackScheduledTriggerCreated = (trigger: {
  trigger_type: string;
  schedule: string | undefined;
}) => emitAppEvent('scheduled_trigger_created', trigger);

export const trackModelTypeChanged = (change: { from: string; to: string }) =>
  emitAppEvent('model_type_changed', change);

export const trackModelConfigured = (model: { model_type: string; model_id?: string }) =>
  emitAppEvent('model_configured', model);

export const trackTaskSubmitted = (task: Properties = {}) => emitAppEvent('task_submitted', task);
export const trackTaskFailed = (task: Properties) => emitAppEvent('task_failed', task);
export const trackTaskStopped = (task: Properties) => emitAppEvent('task_stopped', task);
export const trackTaskCompleted = (task: Properties = {}) => emitAppEvent('task_completed', task);
