/*
 * Applies a chosen language and, if that fails, logs the error and shows a toast; callers get no
 * promise, so they can't wait for the outcome.
 */
import { applyLanguageChoice, translate } from '#page/foundation/texts/translation.ts';
import { toast } from './components/toaster.tsx';

/** Every language menu chooses through this. */
export function chooseLanguage(choice: Parameters<typeof applyLanguageChoice>[0]): void {
  applyLanguageChoice(choice).catch((error) => {
    console.error('Failed to load the texts of a language:', error);
    const label = translate('setting.language');
    const value = translate('setting.load-failed');
    toast.error(translate('common.label-value', { label, value }));
  });
}
