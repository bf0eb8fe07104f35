export { LOCAL_MODEL_PLATFORMS } from './catalogue/local-platforms.ts';
export {
  CLOUD_MODEL_PROVIDERS,
  CODEX_SUBSCRIPTION_ID,
  isSubscription,
} from './catalogue/providers.ts';
export { CategoryIcon, type ModelCategory } from './category-icon.tsx';
export { useCodexStatus } from './codex-subscription.ts';
export { makeCloudDefault, makeDefault } from './default-model.ts';
export { useLatestCloudModels } from './latest-cloud-models.ts';
export { ModelPickerMenuItem } from './model-picker-menu-item.tsx';
export {
  entryIdOf,
  findProvider,
  isLocal,
  modelTypeOf,
  useModelProviders,
} from './provider-records.ts';
export { setUpProvider } from './set-up-provider.ts';

/**
 * The import runs at the call, so the page's module is loaded when somebody asks for it and not
 * along with the exports above. Repeated calls get the same module.
 */
export const loadModelSettings = () => import('./settings/model-settings-page.tsx');
/**
 * Kept apart from the call above, as callers may need just one of the pages.
 */
export const loadSubAgentSettings = () => import('./sub-agents/remote-sub-agent-settings.tsx');
