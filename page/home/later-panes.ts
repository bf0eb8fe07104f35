interface LaterPanes {
  /** Whether the workspace can show automations. */
  hasAutomations: boolean;
}

/**
 * What other features have yet to bring to the home page. Nothing leads to it until then: whoever builds it
 * adds it here.
 */
export const laterPanes: LaterPanes = {
  hasAutomations: false,
};
