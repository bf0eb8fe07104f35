/*
 * Draws an agent's picture as an SVG with a 40 by 40 view box. `AgentAvatar` hands the agent's
 * identity to `resolveAgentAvatarKind`, and the id that comes back picks a hue and a drawing from
 * `AVATARS`. That table is filled once, when the module loads, by `glyph` for icons and `creature`
 * for subagents. Neither of them knows the hue: strokes and bodies take the colour that is set on
 * the surrounding svg.
 */
import { type LucideIcon, Sparkles, UserRound } from 'lucide-react';
import type { ReactNode } from 'react';
import { AGENT_ICONS } from '#page/kit/components/agent-catalogue.tsx';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { type AgentAvatarId, type AgentIdentity, resolveAgentAvatarKind } from './avatar-kind.ts';

// Pictures rather than surfaces, so their colours are the same in every theme.
const AVATARS: Record<AgentAvatarId, { hue: number; drawing: ReactNode }> = {
  single: { hue: 160, drawing: glyph(AGENT_ICONS.single_agent) },
  developer: { hue: 150, drawing: glyph(AGENT_ICONS.developer_agent) },
  browser: { hue: 245, drawing: glyph(AGENT_ICONS.browser_agent) },
  document: { hue: 75, drawing: glyph(AGENT_ICONS.document_agent) },
  'multi-modal': { hue: 325, drawing: glyph(AGENT_ICONS.multi_modal_agent) },
  'social-media': { hue: 295, drawing: glyph(AGENT_ICONS.social_media_agent) },
  gemini: { hue: 260, drawing: glyph(Sparkles) },
  custom: { hue: 215, drawing: glyph(UserRound) },
  'subagent-nusk': { hue: 30, drawing: creature('M20 9a11 11 0 1 1 0 22a11 11 0 1 1 0-22') },
  'subagent-tirrel': { hue: 95, drawing: creature('M17 10q3-4 6 0l9 17q1 4-4 4h-16q-5 0-4-4z') },
  'subagent-gavoth': {
    hue: 190,
    drawing: creature('M14 10h12q5 0 5 5v11q0 5-5 5h-12q-5 0-5-5v-11q0-5 5-5'),
  },
  'subagent-orbel': {
    hue: 275,
    drawing: creature('M9 31v-10a11 11 0 0 1 22 0v10l-5.500-3l-5.500 3l-5.500-3z'),
  },
  'subagent-quenna': {
    hue: 350,
    drawing: creature('M18 8q2-2 4 0l11 11q2 2 0 4l-11 9q-2 1-4 0l-11-9q-2-2 0-4z'),
  },
  'subagent-sipro': { hue: 125, drawing: creature('M14 10h12l7 11l-7 10h-12l-7-10z') },
};

/**
 * Centres the icon in the view box: 9 + 22 + 9 = 40. Another size needs another offset, (40 -
 * size) / 2.
 */
function glyph(Icon: LucideIcon): ReactNode {
  return <Icon x={9} y={9} width={22} height={22} strokeWidth={1.75} />;
}

/**
 * The eyes stay 4 units either side of the middle, whatever the body. A new path has to cover x 14
 * to 26 and y 19 to 23, or white spills onto the pale background.
 */
function creature(body: string): ReactNode {
  return (
    <>
      <path d={body} fill="currentColor" />
      <g fill="white">
        <circle cx={16} cy={21} r={2} />
        <circle cx={24} cy={21} r={2} />
      </g>
    </>
  );
}

const SIZES = { sm: 'size-4', md: 'size-5', lg: 'size-6' };

interface Props extends AgentIdentity {
  /** Fills its parent. */
  fullBleed?: boolean;
  /**
   * Has no effect together with `fullBleed`.
   */
  size?: keyof typeof SIZES;
}

/** Decorative: the agent's name is always shown beside it. */
export function AgentAvatar({ fullBleed = false, size = 'lg', ...agent }: Props) {
  // `AVATARS` is a Record over all ids, so the lookup needs no fallback.
  const id = resolveAgentAvatarKind(agent);
  const { hue, drawing } = AVATARS[id];
  return (
    <svg
      aria-hidden
      data-agent-avatar={id}
      viewBox="0 0 40 40"
      preserveAspectRatio="xMidYMid slice"
      className={joinClassNames('shrink-0', fullBleed ? 'size-full' : SIZES[size])}
      style={{ color: `oklch(0.47 0.11 ${hue})` }}
    >
      <rect width={40} height={40} fill={`oklch(0.89 0.06 ${hue})`} />
      {drawing}
    </svg>
  );
}
