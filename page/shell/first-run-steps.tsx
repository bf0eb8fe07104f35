/*
 * Leads a new user through the setup steps in one form, showing one step at a time. The index
 * selects the step, its texts and its progress mark; submitting moves forward and the back button
 * moves backward. Submitting the last step sets the store's onboarding flags instead of advancing.
 */
import { type ComponentType, type FormEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { getAuthStore } from '#page/foundation/account/auth-store.ts';
import { trackOnboardingStepCompleted } from '#page/foundation/usage-events.ts';
import { Button } from '#page/kit/components/button.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { BackgroundStep, LanguageStep, ThemeStep } from './first-run-choices.tsx';

/**
 * The order here is the order on screen. Id and name are also sent with the usage event, so
 * changing them changes what is reported.
 */
const STEPS: {
  id: 1 | 2 | 3;
  name: 'language' | 'theme' | 'background';
  Choices: ComponentType;
}[] = [
  { id: 1, name: 'language', Choices: LanguageStep },
  { id: 2, name: 'theme', Choices: ThemeStep },
  { id: 3, name: 'background', Choices: BackgroundStep },
];

/** A new user's first choices. Each takes effect at once, so there is nothing to save. */
export default function FirstRunSteps() {
  const { t } = useTranslation();
  const [index, setIndex] = useState(0);
  const step = STEPS[index];
  // Satisfies the type of an indexed read; the buttons keep the index between 0 and 2.
  if (!step) return null;
  const { id, name, Choices } = step;
  const isLast = index === STEPS.length - 1;

  // Runs for the button and for Enter in a field. At index 1 it reports step 2, `theme`, and goes
  // to index 2. A step that is submitted again after going back is reported again.
  function submitStep(event: FormEvent): void {
    event.preventDefault();
    trackOnboardingStepCompleted({ step_id: id, step_name: name });
    if (!isLast) {
      setIndex(index + 1);
      return;
    }
    // The index stays on the last step, so leaving this screen depends on whoever reads these
    // flags.
    getAuthStore().setOnboardingCompleted(true);
    getAuthStore().setIsFirstLaunch(false);
  }

  // The key on the step's wrapper changes with the name, so each step is mounted afresh and its
  // chosen option receives the focus.
  return (
    <form onSubmit={submitStep} className="flex min-w-0 flex-col justify-between gap-8 p-7">
      <div key={name} className="install-step">
        <Choices />
      </div>
      <div className="flex items-center justify-between gap-3">
        <ol className="flex gap-1.5">
          {STEPS.map((one) => (
            <li
              key={one.id}
              aria-current={one === step ? 'step' : undefined}
              className={joinClassNames(
                'h-1.5 rounded-full transition-[width,background-color] duration-200',
                one === step
                  ? 'w-5 bg-ds-ink-default-default'
                  : 'w-1.5 bg-ds-hairline-strong-default',
              )}
            >
              <span className="sr-only">{`${one.id} / ${STEPS.length}`}</span>
            </li>
          ))}
        </ol>
        <div className="flex gap-2">
          {index > 0 && (
            <Button type="button" variant="ghost" size="lg" onClick={() => setIndex(index - 1)}>
              {t('layout.back')}
            </Button>
          )}
          <Button type="submit" size="lg">
            {t(isLast ? 'layout.onboarding-setup-get-started' : 'layout.continue')}
          </Button>
        </div>
      </div>
    </form>
  );
}
