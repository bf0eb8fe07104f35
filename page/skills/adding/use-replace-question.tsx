import { type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { AlertDialog } from '#page/kit/components/alert-dialog.tsx';

interface Question {
  skillName: string;
  answer: (isReplaced: boolean) => void;
}

/** Asks the user before a skill is replaced. Render `question` where it should appear. */
export function useReplaceQuestion(): {
  ask: (skillName: string) => Promise<boolean>;
  question: ReactNode;
} {
  const { t } = useTranslation();
  /** Asked one after the other. */
  const [questions, setQuestions] = useState<Question[]>([]);
  const [current] = questions;

  function ask(skillName: string): Promise<boolean> {
    return new Promise((resolve) => {
      const answer = (isReplaced: boolean) => {
        resolve(isReplaced);
        setQuestions((open) => open.filter((other) => other !== question));
      };
      const question = { skillName, answer };
      setQuestions((open) => [...open, question]);
    });
  }

  const question = (
    <AlertDialog
      isOpen={current !== undefined}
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
