export { readSavedCookies } from './saved-cookies.ts';
export { createAutomationViews } from './views.ts';
