/*
 * Shows a sample card for each theme in THEME_CATALOG, so that themes can be compared on one page.
 * Themes walks the catalogue by mode and then by theme id, and ThemeCard builds the contract for
 * its pair and hands it to applyTheme together with its own element. The contents are the same
 * from card to card, so differences come from the theme.
 */
import { useLayoutEffect, useRef } from 'react';
import type { ThemeMode } from '#page/foundation/appearance/theme-choice.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { buildThemeContract } from '#page/kit/theme/build-contract.ts';
import { THEME_CATALOG } from '#page/kit/theme/contract.ts';
import { applyTheme } from '#page/kit/theme/theme.ts';

/**
 * The class names are written out in full because Tailwind finds classes by scanning the source
 * text; names assembled at run time would get no styles. They double as keys.
 */
const STATUS_DOTS = [
  'bg-ds-bg-status-running-default-default',
  'bg-ds-bg-status-splitting-default-default',
  'bg-ds-bg-status-pending-default-default',
  'bg-ds-bg-status-error-default-default',
  'bg-ds-bg-status-reassigning-default-default',
  'bg-ds-bg-status-completed-default-default',
  'bg-ds-bg-status-paused-default-default',
  'bg-ds-bg-single-agent-default-default',
  'bg-ds-bg-workforce-default-default',
  'bg-ds-bg-browser-default-default',
  'bg-ds-bg-terminal-default-default',
  'bg-ds-bg-document-default-default',
];

export default function Themes() {
  // Object.keys is typed as returning strings, so the cast is needed to index the catalogue by
  // mode. It holds as long as the top-level keys of the catalogue are theme modes.
  const modes = Object.keys(THEME_CATALOG) as ThemeMode[];
  // flatMap joins the cards of the modes into one list for a single grid. The key includes the
  // mode, so an id found under two modes still gives two distinct keys.
  return (
    <div className="grid grid-cols-[repeat(auto-fill,minmax(300px,1fr))] gap-4">
      {modes.flatMap((mode) =>
        Object.keys(THEME_CATALOG[mode]).map((id) => (
          <ThemeCard key={`${mode} ${id}`} mode={mode} themeId={id} />
        )),
      )}
    </div>
  );
}

function ThemeCard({ mode, themeId }: { mode: ThemeMode; themeId: string }) {
  // Gives the effect the real element to theme; it is null until React has attached the card.
  const card = useRef<HTMLDivElement>(null);
  // A layout effect runs after the card is in the document but before the browser paints, so the
  // card is not first seen in the surrounding page's colours. It runs again when the mode or the
  // theme id changes.
  useLayoutEffect(() => {
    if (card.current) applyTheme(buildThemeContract(mode, { themeId }), card.current);
  }, [mode, themeId]);

  // The data-theme attribute carries the mode, not the theme id; the id reaches the card through
  // the contract applied in the effect.
  return (
    <div
      ref={card}
      data-theme={mode}
      className="flex flex-col gap-3 rounded-card border border-ds-hairline-default-default bg-ds-neutral-subtle-default p-card-inset text-ds-ink-default-default shadow-card"
    >
      <div className="flex items-baseline justify-between">
        <h3 className="font-semibold text-ds-text-title capitalize">{themeId}</h3>
        <span className="text-ds-ink-subtle-default text-ds-text-meta">{mode}</span>
      </div>
      <p className="text-ds-ink-muted-default">
        Three people are waiting for the report; the draft is due at noon.
      </p>
      <div className="flex flex-wrap gap-2">
        <Button size="sm">Continue</Button>
        <Button size="sm" variant="secondary">
          Later
        </Button>
        <Button size="sm" variant="outline" tone="error">
          Stop
        </Button>
      </div>
      <div className="flex flex-wrap gap-2">
        <Badge variant="secondary" tone="success" size="sm">
          Done
        </Badge>
        <Badge variant="secondary" tone="warning" size="sm">
          Waiting
        </Badge>
        <Badge variant="secondary" tone="error" size="sm">
          Failed
        </Badge>
        <Badge variant="secondary" tone="information" size="sm">
          Running
        </Badge>
      </div>
      <div className="flex gap-1.5">
        {STATUS_DOTS.map((color) => (
          <span key={color} className={`size-2.5 rounded-full ${color}`} />
        ))}
      </div>
    </div>
  );
}
