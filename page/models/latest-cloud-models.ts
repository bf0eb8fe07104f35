import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { getCloudModelStore } from '#page/run-engine/models/index.ts';

/** The cloud names its models in the user's language, so each switch asks for them again. */
export function useLatestCloudModels(): void {
  const { language } = useTranslation().i18n;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the request is in this language.
  useEffect(() => void getCloudModelStore().fetchCloudModels(), [language]);
}
