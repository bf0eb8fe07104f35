import type { ParseKeys } from 'i18next';
import type { Translate } from '../texts/translation.ts';

/**
 * Stored for Spaces without a name of their own, whatever the language: all pages recognise it, and show its
 * translation.
 */
export const DEFAULT_SPACE_NAME = 'Untitled Space';

/** Whether the user has yet to name the Space. Some were stored with a default name in the user's language. */
export function isUntitledSpaceTitle(
  name: string | null | undefined,
  translate: Translate,
): boolean {
  const title = name?.trim();
  return !title || defaultTitles(translate).includes(title);
}

function defaultTitles(translate: Translate): string[] {
  return [
    DEFAULT_SPACE_NAME,
    'New Space',
    'New Project',
    translate('layout.spaces-untitled'),
    translate('layout.spaces-new-space'),
    translate('layout.new-project'),
  ];
}

/** For lists of hundreds of Spaces: translates the default names only once. */
export function spaceNamer(translate: Translate): (name: string) => string {
  const untitled = translate('layout.spaces-untitled');
  const defaults = defaultTitles(translate);
  return (name) => {
    const title = name.trim();
    return !title || defaults.includes(title) ? untitled : title;
  };
}

export function spaceDisplayName(
  name: string | null | undefined,
  translate: Translate,
  { emptyLabelKey = 'layout.spaces-untitled' }: { emptyLabelKey?: ParseKeys } = {},
): string {
  const title = name?.trim();
  if (!title) return translate(emptyLabelKey);
  return spaceNamer(translate)(title);
}

const MAX_REQUEST_LENGTH = 120;

/** The name of a session that begins with this request. */
export function nameAfter(request: string): string {
  return request.slice(0, MAX_REQUEST_LENGTH);
}

/** Whether the session has yet to get a name. */
export function isPlaceholderProjectName(
  name: string | null | undefined,
  projectId: string,
): boolean {
  const title = normalizeNameForMatch(name);
  return (
    ['', 'new project', 'new space'].includes(title) ||
    title === `project ${projectId}`.toLowerCase()
  );
}

export function isPlaceholderSpaceName(name: string | null | undefined): boolean {
  return ['', 'untitled space', '未命名 space', 'new space', 'new project'].includes(
    normalizeNameForMatch(name),
  );
}

function normalizeNameForMatch(name: string | null | undefined): string {
  return name?.trim().toLowerCase() ?? '';
}
