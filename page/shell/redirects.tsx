/*
 * Holds components that draw nothing and send the user to another address: two rewrite an old
 * route as it renders, and one waits for a request to open the settings.
 */
import { useEffect } from 'react';
import { Navigate, useLocation, useNavigate } from 'react-router';
import { fromState, isHomeOrSettingsPath } from '#page/foundation/navigation-state.ts';
import { runAfterPendingSave } from '#page/foundation/pending-save.ts';
import { settingsPath, useSettingsRequest } from '#page/foundation/settings-request.ts';
import { settingsRouteQuery } from './old-addresses.ts';

/**
 * The state is handed on because a redirect would otherwise lose it.
 */
export function SettingsRouteRedirect() {
  const { search, state } = useLocation();
  const target = { pathname: '/home', search: settingsRouteQuery(search) };
  return <Navigate to={target} state={state} replace />;
}

/** The address of a shared task on the website, which may be this very page. */
export function SharedTaskRedirect() {
  return <Navigate to={{ pathname: '/', search: useLocation().search }} replace />;
}

/** Opens the settings when a screen asks for them. */
export function SettingsOpenRedirect() {
  const isOpen = useSettingsRequest((request) => request.isOpen);
  const section = useSettingsRequest((request) => request.activeSection);
  const closeSettings = useSettingsRequest((request) => request.closeSettings);
  const { pathname, search, state } = useLocation();
  const navigate = useNavigate();

  useEffect(() => {
    if (!isOpen) return;
    // Saving takes time, and the request or the address may change meanwhile. The cleanup sets
    // this flag, so a late result of an earlier run neither navigates nor closes the newer
    // request.
    let isSuperseded = false;
    const openSettings = () => {
      if (isSuperseded) return;
      closeSettings();
      const target = settingsPath(section);
      if (!isHomeOrSettingsPath(pathname)) {
        // From another page this adds a history entry and records in its state where the user came
        // from.
        void navigate(target, { state: fromState(pathname + search) });
        return;
      }
      const query = new URLSearchParams(search);
      const isShown = query.get('section') === 'settings' && query.get('tab') === section;
      // Within the home page or the settings the entry is replaced and its state kept, so going
      // back doesn't step through sections.
      if (!isShown) void navigate(target, { state, replace: true });
    };
    const drop = (error?: unknown) => {
      if (error) console.error('Could not save before the settings open:', error);
      if (!isSuperseded) closeSettings();
    };
    // A result of false drops the request silently; a rejection is logged too.
    runAfterPendingSave(openSettings).then((isSaved) => isSaved || drop(), drop);
    return () => {
      isSuperseded = true;
    };
  }, [isOpen, section, closeSettings, pathname, search, state, navigate]);
  return null;
}
