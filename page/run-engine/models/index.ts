export { isUsableModel } from './cloud-model-list.ts';
export {
  type CloudModelStore,
  getCloudModelStore,
  useCloudModelStore,
} from './cloud-model-store.ts';
export {
  mergeModelConfigDict,
  parseModelConfigJson,
  providerToModelConfig,
  splitModelConfig,
} from './model-config.ts';
export { providersQuery } from './model-providers.ts';
export type { ModelSelection } from './model-selection.ts';
export {
  defaultRemoteSubAgentSettings,
  isRemoteSubAgentReady,
  REMOTE_SUB_AGENT_PROVIDER,
  type RemoteSubAgentForm,
  toRemoteSubAgentProviderBody,
  toRemoteSubAgentSettings,
} from './remote-sub-agent.ts';
export { getServerCapabilitiesStore, serverCapabilitiesStore } from './server-capabilities.ts';
export { THINKING_EFFORTS, type ThinkingEffort } from './thinking-effort.ts';
