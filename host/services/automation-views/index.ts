export { readSavedCookies } from './read-saved-cookies.ts';
export { createAutomationViews } from './views.ts';
