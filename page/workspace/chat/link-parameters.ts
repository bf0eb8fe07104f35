import { useEffect, useRef } from 'react';
import { useSearchParams } from 'react-router';
import { useRemoveParameter } from '#page/kit/use-remove-parameter.ts';

/** Passes on a parameter from the page's address, and removes it there. */
export function useAddressParameter(
  name: string,
  take: (value: string) => void,
  isReady = true,
): void {
  const [parameters] = useSearchParams();
  const removeParameter = useRemoveParameter();
  const value = parameters.get(name);
  const taken = useRef<string>(null);
  useEffect(() => {
    if (value === null) taken.current = null;
    if (value === null || !isReady || taken.current === value) return;
    taken.current = value;
    removeParameter(name, value);
    take(value);
  });
}

/** "Try in chat" on a skill replaces the composer's text with the skill's prompt. */
export function useSkillPrompt(write: (text: string) => void): void {
  useAddressParameter('skill_prompt', write);
}
