/*
 * Exports the worker editor, whose module is loaded by dynamic import.
 */
import { shownWhenLoaded } from '#page/kit/shown-when-loaded.tsx';

export const WorkerEditor = shownWhenLoaded(() => import('./worker-editor.tsx'));
