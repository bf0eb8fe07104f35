/*
 * Lists the Spaces or sessions that can hold notes, each with its note count, its used capacity
 * and a button that opens its notes. useDirectory takes the places from the Space store, asks for
 * their summaries and joins both into rows. MemoryScopeDirectory filters and sorts these rows and
 * renders a ScopeRow for each. The places are known before any summary arrives, so names and links
 * are there even if the request fails. Totals come from all rows, whatever the search.
 */
import { ChevronRight } from 'lucide-react';
import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useNavigate } from 'react-router';
import type { MemoryScopeSummary } from '#api/memory.ts';
import { spaceNamer } from '#page/foundation/spaces/space-names.ts';
import { useSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { EmptyState } from '#page/kit/components/empty-state.tsx';
import { Placeholder } from '#page/kit/components/placeholder.tsx';
import { Progress } from '#page/kit/components/progress.tsx';
import { SearchInput } from '#page/kit/components/search-input.tsx';
import { SettingsSection } from '#page/kit/components/settings-layout.tsx';
import { LongList } from '#page/kit/long-list.tsx';
import {
  type DirectoryRow,
  listMemoryScopes,
  loadScopeSummaries,
  memoryScopeHref,
  visibleRows,
} from './memory-scopes.ts';
import { capacityPercent, SCOPE_NAMES } from './scope-texts.ts';

/**
 * A 'project' appears as a session in the texts.
 */
type DirectoryType = 'space' | 'project';

/**
 * Both types need the same fields, since the component picks one set and reads each field from it
 * without asking for the type. `as const` keeps the keys as literals for `t`.
 */
const TEXTS = {
  space: {
    description: 'setting.memory-directory-space-description',
    withMemory: 'setting.memory-directory-spaces-with-memory',
    search: 'setting.memory-directory-search-spaces',
    none: 'setting.memory-directory-none-available-spaces',
    createFirst: 'setting.memory-directory-create-space-first',
  },
  project: {
    description: 'setting.memory-directory-session-description',
    withMemory: 'setting.memory-directory-sessions-with-memory',
    search: 'setting.memory-directory-search-sessions',
    none: 'setting.memory-directory-none-available-sessions',
    createFirst: 'setting.memory-directory-create-session-first',
  },
} as const;

/** Leads to the notes of each Space or session. */
export function MemoryScopeDirectory({ scopeType }: { scopeType: DirectoryType }) {
  const { t } = useTranslation();
  const { rows, loading, hasFailed } = useDirectory(scopeType);
  const [search, setSearch] = useState('');
  // Sorted by note count, then by the latest update, then by name, so counts of 0, 5 and 2 are
  // listed as 5, 2, 0. Sorting works on the filtered copy and leaves `rows` in its own order.
  const shown = useMemo(() => visibleRows(rows, search), [rows, search]);
  const scope = t(SCOPE_NAMES[scopeType]);
  const texts = TEXTS[scopeType];
  // With counts of 3, 0 and 2 this gives 2 used places, and the sum below gives 5 notes.
  const usedCount = rows.filter(({ noteCount }) => noteCount > 0).length;
  const noteCount = rows.reduce((sum, row) => sum + row.noteCount, 0);

  function content(): ReactNode {
    // Must come before the check for loading: without any places nothing is requested, so
    // `loading` would stay true and the placeholders would never go away.
    if (rows.length === 0) return <EmptyState title={t(texts.none)} hint={t(texts.createFirst)} />;
    // The number of places is known already, so two places get two placeholders, and more than
    // five get five.
    if (loading) {
      return (
        <div
          role="status"
          aria-label={t('setting.memory-directory-loading', { scope })}
          className="flex flex-col gap-ds-8"
        >
          {rows.slice(0, 5).map(({ scopeId }) => (
            <Placeholder key={scopeId} className="h-16 w-full" />
          ))}
        </div>
      );
    }
    // There are rows at this point, so an empty result can only come from the search.
    if (shown.length === 0) {
      const title = t('setting.memory-directory-no-match', { scope, search: search.trim() });
      return <EmptyState title={title} />;
    }
    return (
      <LongList items={shown} textOf={({ name }) => name} rowHeight={76}>
        {(part) => (
          <ul className="flex flex-col gap-ds-8 pb-ds-8">
            {part.map((row) => (
              <ScopeRow key={row.scopeId} row={row} />
            ))}
          </ul>
        )}
      </LongList>
    );
  }

  // The search field is usable during loading, and what was typed applies as soon as the list
  // appears. A failure adds its message above the list instead of replacing it, because the rows
  // can still be opened without their summaries.
  return (
    <SettingsSection
      title={t('setting.memory-directory-title', { scope })}
      description={t(texts.description)}
      boxClassName="gap-ds-12"
    >
      {rows.length > 0 && (
        <div className="flex flex-wrap items-center gap-ds-8">
          {loading ? (
            <Placeholder className="h-6 w-64" />
          ) : (
            <>
              <Badge variant="secondary" size="sm" tone={usedCount > 0 ? 'success' : 'neutral'}>
                {t(texts.withMemory, { count: usedCount })}
              </Badge>
              <span className="text-ds-ink-muted-default text-ds-text-meta">
                {t('setting.memory-directory-saved-notes-total', { count: noteCount })}
              </span>
            </>
          )}
          <div className="ms-auto w-56 max-w-full">
            <SearchInput
              value={search}
              onChange={({ target }) => setSearch(target.value)}
              placeholder={t(texts.search)}
              color="subtle-default"
              clearOnEscape
            />
          </div>
        </div>
      )}
      {hasFailed && (
        <p role="alert" className="text-ds-error-text text-ds-text-base">
          {t('setting.memory-directory-load-failed')}
        </p>
      )}
      {content()}
    </SettingsSection>
  );
}

function ScopeRow({ row }: { row: DirectoryRow }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // Handed on when navigating, so that the page with the notes gets the same history state as this
  // one.
  const { state } = useLocation();
  const { name, noteCount, tokens, limit, parentName, sessionCount } = row;
  // Both numbers are 0 for a place without a summary, so capacityPercent is also called with 0 of
  // 0.
  const capacity = capacityPercent(tokens, limit);
  // `parentName` tells the two kinds apart: a Space has none and shows its number of sessions, a
  // session shows its Space. The button's label includes the name, as its visible text is the same
  // in every row.
  return (
    <li className="flex flex-wrap items-center gap-ds-16 rounded-field bg-ds-neutral-subtle-default p-ds-12">
      <div className="min-w-40 flex-1">
        <p className="flex items-center gap-ds-8">
          <span
            dir="auto"
            title={name}
            className="wrap-anywhere line-clamp-2 font-medium text-ds-text-base"
          >
            {name}
          </span>
          <Badge variant="secondary" size="sm" tone={noteCount > 0 ? 'success' : 'neutral'}>
            {noteCount > 0
              ? t('setting.memory-note-count', { count: noteCount })
              : t('setting.memory-empty')}
          </Badge>
        </p>
        <p className="wrap-anywhere line-clamp-2 text-ds-ink-muted-default text-ds-text-meta">
          {parentName === undefined
            ? t('setting.memory-directory-session-count', { count: sessionCount })
            : t('setting.memory-directory-parent-space', { name: parentName })}
        </p>
      </div>
      <div className="flex w-48 flex-col gap-ds-6">
        <p className="flex flex-wrap justify-between gap-x-ds-8 text-ds-ink-muted-default text-ds-text-meta">
          <span>{t('setting.memory-capacity-percent-used', { capacity })}</span>
          <span>{t('setting.memory-capacity-token-count', { current: tokens, count: limit })}</span>
        </p>
        <Progress value={capacity} aria-label={t('setting.memory-capacity-label', { name })} />
      </div>
      <Button
        variant={noteCount > 0 ? 'secondary' : 'ghost'}
        size="sm"
        aria-label={t('setting.memory-manage-for', { name })}
        onClick={() => void navigate(memoryScopeHref(row), { state })}
      >
        {t('setting.manage')}
        <ChevronRight aria-hidden className="rtl:-scale-x-100" />
      </Button>
    </li>
  );
}

/** Loads again whenever a Space or session is added or removed. */
function useDirectory(scopeType: DirectoryType) {
  // Each selector returns a stored value as it is. A single one that built a new object from both
  // would look like a change every time.
  const spaces = useSpaceStore((store) => store.spaces);
  const projectsBySpaceId = useSpaceStore((store) => store.projectsBySpaceId);
  const scopes = useMemo(
    () => listMemoryScopes(scopeType, { spaces, projectsBySpaceId }),
    [scopeType, spaces, projectsBySpaceId],
  );
  // A string compares by its content, while `scopes` is a new array after any change to the stored
  // Spaces or projects. Renaming a Space leaves '["a","b"]' as it is and so causes no new request.
  const ids = JSON.stringify(scopes.map(({ scopeId }) => scopeId));
  /** Null after a failure. */
  const [summaries, setSummaries] = useState<MemoryScopeSummary[] | null>();

  useEffect(() => {
    // Read back from the string, so that the effect depends on nothing but the type and the ids.
    const scopeIds: string[] = JSON.parse(ids);
    if (scopeIds.length === 0) return;
    // Belongs to this run alone. An answer that arrives after the ids have changed or the
    // component is gone finds it false and is dropped, which keeps a slow, older request from
    // overwriting a newer one.
    let isCurrent = true;
    // The failure becomes null before `then`, so it passes the same check as an answer. Backends
    // without the combined request are asked for each scope separately, which can take much
    // longer.
    void loadScopeSummaries(scopeType, scopeIds)
      .catch(() => null)
      .then((found) => isCurrent && setSummaries(found));
    return () => {
      isCurrent = false;
    };
  }, [scopeType, ids]);

  const { t } = useTranslation();
  const rows = useMemo(() => {
    const nameOf = spaceNamer(t);
    // `summaries` may be undefined or null here; both lead to an empty Map instead of an error.
    const summaryOf = new Map(summaries?.map((one) => [one.scope_id, one]));
    return scopes.map((scope): DirectoryRow => {
      // A place without a summary, be it still loading, failed or missing from the answer, counts
      // as having no notes and no tokens.
      const { entry_count = 0, scope_state } = summaryOf.get(scope.scopeId) ?? {};
      const { name, parentName } = scope;
      // The stored fields come first so that the ones below can replace them. Names of Spaces go
      // through `nameOf`, those of sessions stay as they are. An empty `parentName` adds nothing
      // to the spread, so the empty string from `scope` remains and the row still counts as a
      // session.
      return {
        ...scope,
        name: scopeType === 'space' ? nameOf(name) : name,
        ...(parentName && { parentName: nameOf(parentName) }),
        noteCount: entry_count,
        tokens: scope_state?.current_token_count ?? 0,
        limit: scope_state?.token_limit ?? 0,
      };
    });
  }, [scopes, summaries, scopeType, t]);
  // The three states of `summaries` are told apart strictly: undefined is loading, null is a
  // failure and an array, even an empty one, is an answer.
  return { rows, loading: summaries === undefined, hasFailed: summaries === null };
}
