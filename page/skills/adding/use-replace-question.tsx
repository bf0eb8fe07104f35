import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';

interface Question {
  skillName: string;
  answer: (isReplaced: boolean) => void;
}

/** Lets the user decide about a skill that would be lost. Render `question` where it is to appear. */
export function useReplaceQuestion(): {
  ask: (skillName: string) => Promise<boolean>;
  question: ReactNode;
} {
  const { t } = useTranslation();
  const [current, setCurrent] = useState<Question | null>(null);

  function ask(skillName: string): Promise<boolean> {
    return new Promise((resolve) => {
      const answer = (isReplaced: boolean) => {
        resolve(isReplaced);
        // Another question may have taken its place.
        setCurrent((shown) => (shown === question ? null : shown));
      };
      const question = { skillName, answer };
      setCurrent(question);
    });
  }

  const question = (
    <AlertDialog
      isOpen={current !== null}
      // This also follows the confirmation, and changes nothing then.
      onClose={() => current?.answer(false)}
      onConfirm={() => current?.answer(true)}
      title={t('agents.replace-skill-title', { name: current?.skillName })}
      message={t('agents.replace-skill-message')}
      confirmText={t('agents.update-and-replace')}
    />
  );
  return { ask, question };
}
