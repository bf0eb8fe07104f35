import { useEffect, useMemo, useState } from 'react';
import { toSkillDirName, useSkillsStore } from '#page/skills/index.ts';
import { useConnectors } from './composer/pickers/use-connectors.ts';
import { ConnectorChip, SkillChip } from './mention-chips.tsx';

/** What a skill is called in a message. */
export function skillToken({
  name,
  skillDirName,
}: {
  name: string;
  skillDirName?: string;
}): string {
  return `#${skillDirName || toSkillDirName(name)}`;
}

/** "#12" may as well be the number of an issue. */
export function SkillMention({ text }: { text: string }) {
  const exists = useSkillsStore(({ skills }) => skills.some((skill) => skillToken(skill) === text));
  return exists ? <SkillChip text={text} /> : text;
}

/** "@bob" may as well be a person. */
export function ConnectorMention({ text }: { text: string }) {
  return useConnectorTokens().includes(text) ? <ConnectorChip text={text} /> : text;
}

function useConnectorTokens(): string[] {
  const { open, builtIn, own } = useConnectors();
  return [...open, ...builtIn, ...own].map(({ token }) => token);
}

/**
 * Returns the mentions that a text may hold, and an element that must be rendered with it: connectors are
 * only looked up once the text may name one.
 */
export function useMentions(text: string) {
  const skills = useSkillsStore((state) => state.skills);
  const [connectors, setConnectors] = useState('');
  const mentions = useMemo(
    () => new Set([...skills.map(skillToken), ...connectors.split(' ')]),
    [skills, connectors],
  );
  const search = text.includes('@') && <ConnectorSearch onFound={setConnectors} />;
  return { mentions, search };
}

function ConnectorSearch({ onFound }: { onFound(tokens: string): void }) {
  // They have no spaces.
  const tokens = useConnectorTokens().join(' ');
  useEffect(() => onFound(tokens), [tokens, onFound]);
  return null;
}
