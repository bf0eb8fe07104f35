/*
 * Keeps the view of the connectors page in the parameters of the address, so the address is the
 * only state. Reading turns the parameters into a view, and showing another view writes them back
 * and navigates. An effect translates addresses with other parameter names into the current form.
 */
import { useEffect } from 'react';
import { useLocation, useNavigate, useSearchParams } from 'react-router';
import { withDetailFrom } from '#page/foundation/navigation-state.ts';

/**
 * Both the type and the check of the address come from this list. An unknown or missing
 * connectorAdd, such as 'other', falls back to 'browse'.
 */
const ADD_TABS = ['browse', 'local', 'remote'] as const;
export type AddTab = (typeof ADD_TABS)[number];

/** What the page shows: all connectors if everything is empty. */
export interface ConnectorsView {
  connectorId?: string | null;
  addTab?: AddTab | null;
  /** The connector that is being added. */
  targetId?: string | null;
}

/** The view named in the address, and a function that opens another. */
export function useConnectorsAddress() {
  const [parameters] = useSearchParams();
  const navigate = useNavigate();
  const { pathname, search, state } = useLocation();

  // Adding takes precedence: if the address also has a connectorId, the view ignores it.
  const isAdding = parameters.get('connectorView') === 'add';
  const view: ConnectorsView = {
    connectorId: isAdding ? null : parameters.get('connectorId') || null,
    addTab: isAdding
      ? (ADD_TABS.find((tab) => tab === parameters.get('connectorAdd')) ?? 'browse')
      : null,
    targetId: isAdding ? parameters.get('connectorTarget') || null : null,
  };
  const isOverview = !view.connectorId && !isAdding;

  function show({ connectorId, addTab, targetId }: ConnectorsView): void {
    // A copy, so that parameters of other parts of the page survive.
    const next = new URLSearchParams(parameters);
    // Empty, null and undefined values are removed below. With { connectorId: 'x' } alone,
    // connectorId is set and the three parameters for adding disappear; a target without a tab is
    // dropped as well.
    const values = {
      section: 'settings',
      tab: 'connectors',
      connectorId,
      connectorView: addTab && 'add',
      connectorAdd: addTab,
      connectorTarget: addTab && targetId,
    };
    for (const [name, value] of Object.entries(values)) {
      if (value) next.set(name, value);
      else next.delete(name);
    }
    // One step back leads from any detail to where the user came from.
    void navigate(`/home?${next}`, {
      replace: !isOverview,
      state:
        isOverview && (connectorId || addTab) ? withDetailFrom(state, pathname + search) : state,
    });
  }

  // The rewritten address lacks the parameters that are checked here, so the next run returns at
  // once and there is no loop. For example, connectorSection=your-mcp becomes connectorView=add
  // and connectorAdd=local.
  useEffect(() => {
    const section = parameters.get('connectorSection');
    const isOld = section === 'mcp-tools' || section === 'your-mcp';
    if (!isOld && parameters.get('connectorAction') !== 'add') return;
    const next = new URLSearchParams(parameters);
    for (const name of ['connectorAction', 'connectorSection', 'connectorId']) next.delete(name);
    next.set('connectorView', 'add');
    next.set('connectorAdd', section === 'your-mcp' ? 'local' : 'browse');
    void navigate(`/home?${next}`, { replace: true, state });
  }, [parameters, navigate, state]);

  return { ...view, isOverview, show };
}
