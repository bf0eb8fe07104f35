import {
  type Node,
  type NodeProps,
  ReactFlow,
  ReactFlowProvider,
  useReactFlow,
} from '@xyflow/react';
import '@xyflow/react/base.css';
import { type FocusEvent, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useWorkerList } from '#page/foundation/account/worker-list.ts';
import { languageOfTexts } from '#page/foundation/texts/translation.ts';
import { useReducedMotionPreference } from '#page/kit/motion.ts';
import type { TaskAgent } from '#page/run-engine/chat/index.ts';
import { listWorkforce } from '../../agents/workforce.ts';
import { useActiveTask } from '../../chat/use-active-task.ts';
import { COLUMN_WIDTH, clampToStrip, layOutStrip } from './strip.ts';
import { WorkerCard } from './worker-card.tsx';

const PAN_STEP = 200;
const PAN_MS = 500;
const FOCUS_DELAY_MS = 100;
const FOCUS_MS = 250;
const TOP = 16;

type WorkerNode = Node<{
  agent: TaskAgent;
  isExpanded: boolean;
  onExpand(agentId: string, isExpanded: boolean): void;
}>;

const NODE_TYPES = { node: WorkerNodeCard };
/** Nodes that can't be selected or dragged would let all clicks through. */
const CLICKABLE = { pointerEvents: 'all' } as const;

export interface PanActions {
  moveLeft(): void;
  moveRight(): void;
}

interface Props {
  taskAssigning: TaskAgent[];
  /** Called with null when the canvas goes. */
  onPanActions(actions: PanActions | null): void;
}

/** The whole team side by side, each with its subtasks. */
export default function WorkforceCanvas(props: Props) {
  return (
    <ReactFlowProvider>
      <Strip {...props} />
    </ReactFlowProvider>
  );
}

function Strip({ taskAssigning, onPanActions }: Props) {
  const workers = useWorkerList();
  const agents = useMemo(() => listWorkforce(taskAssigning, workers), [taskAssigning, workers]);
  const activeAgentId = useActiveTask((task) => task?.activeAgent);
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const onExpand = useCallback((agentId: string, isExpanded: boolean) => {
    setExpanded((before) => {
      const next = new Set(before);
      if (isExpanded) next.add(agentId);
      else next.delete(agentId);
      return next;
    });
  }, []);

  const { i18n } = useTranslation();
  const isRtl = i18n.dir(languageOfTexts()) === 'rtl';
  const widthOf = (agentId: string) => (expanded.has(agentId) ? 2 : 1) * COLUMN_WIDTH;
  const { places, width } = layOutStrip(agents.map(({ agent_id }) => widthOf(agent_id)));
  const nodes = agents.map(
    (agent, index): WorkerNode => ({
      id: agent.agent_id,
      type: 'node',
      position: { x: placeOnCanvas(places[index] ?? 0, widthOf(agent.agent_id), isRtl), y: TOP },
      // Known before it is measured, so it is seen at once.
      initialWidth: COLUMN_WIDTH,
      initialHeight: 1,
      zIndex: agent.agent_id === activeAgentId ? 1 : 0,
      // Otherwise it is read out as a "node", in English.
      domAttributes: { 'aria-roledescription': undefined },
      style: CLICKABLE,
      data: { agent, isExpanded: expanded.has(agent.agent_id), onExpand },
    }),
  );
  const { element, panTo } = usePanning(width, isRtl, onPanActions);
  const activePlace = places[agents.findIndex(({ agent_id }) => agent_id === activeAgentId)];
  // biome-ignore lint/correctness/useExhaustiveDependencies: the strip moves for the agent, not whenever others grow.
  useEffect(() => {
    if (activePlace === undefined) return;
    const timer = setTimeout(panTo, FOCUS_DELAY_MS, -activePlace, FOCUS_MS);
    return () => clearTimeout(timer);
  }, [activeAgentId, activePlace === undefined]);

  /** Scrolls the focused element into view for keyboard users. */
  function followFocus({ target }: FocusEvent): void {
    const id = target.closest<HTMLElement>('.react-flow__node')?.dataset.id;
    const index = agents.findIndex(({ agent_id }) => agent_id === id);
    const place = places[index];
    if (place !== undefined && target.matches(':focus-visible')) panTo(-place, FOCUS_MS);
  }

  return (
    <div ref={element} className="workforce-canvas -mx-2 min-h-0 flex-1 [container-type:size]">
      <ReactFlow
        nodes={nodes}
        nodeTypes={NODE_TYPES}
        onFocus={followFocus}
        proOptions={{ hideAttribution: true }}
        minZoom={1}
        maxZoom={1}
        panOnDrag={false}
        panOnScroll={false}
        zoomOnScroll={false}
        zoomOnPinch={false}
        zoomOnDoubleClick={false}
        panActivationKeyCode={null}
        selectionKeyCode={null}
        deleteKeyCode={null}
        nodesDraggable={false}
        nodesConnectable={false}
        nodesFocusable={false}
        elementsSelectable={false}
      />
    </div>
  );
}

function WorkerNodeCard({ data }: NodeProps<WorkerNode>) {
  // The canvas itself always runs from left to right.
  const { i18n } = useTranslation();
  return (
    <div dir={i18n.dir(languageOfTexts())}>
      <WorkerCard {...data} />
    </div>
  );
}

/** The canvas runs from left to right in every language; from right to left, the strip ends at its 0. */
function placeOnCanvas(place: number, width: number, isRtl: boolean): number {
  return isRtl ? -place - width : place;
}

/** Moves the strip sideways: by the wheel, by the dock's buttons, and to an agent. */
function usePanning(stripWidth: number, isRtl: boolean, onPanActions: Props['onPanActions']) {
  const element = useRef<HTMLDivElement>(null);
  const { setViewport } = useReactFlow();
  /** How far the strip's beginning is from where it stands first, in the direction of reading. */
  const offset = useRef(0);
  const [visibleWidth, setVisibleWidth] = useState(0);
  const isMotionReduced = useReducedMotionPreference();
  const limits = useRef({ stripWidth, visibleWidth, isRtl, isMotionReduced });
  limits.current = { stripWidth, visibleWidth, isRtl, isMotionReduced };

  const panTo = useCallback(
    (wanted: number, duration = 0) => {
      const now = limits.current;
      offset.current = clampToStrip(wanted, now.stripWidth, now.visibleWidth);
      const x = now.isRtl ? now.visibleWidth - offset.current : offset.current;
      void setViewport({ x, y: 0, zoom: 1 }, { duration: now.isMotionReduced ? 0 : duration });
    },
    [setViewport],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: the ends of the strip have moved.
  useEffect(() => panTo(offset.current), [stripWidth, visibleWidth, isRtl]);

  useEffect(() => {
    const canvas = element.current;
    const onWheel = (event: WheelEvent) => {
      // Elements that scroll themselves keep the wheel, even at their end.
      if (event.target instanceof Element && event.target.closest('.nowheel')) return;
      event.preventDefault();
      const delta = (limits.current.isRtl ? -event.deltaX : event.deltaX) || event.deltaY;
      if (!event.ctrlKey && delta) panTo(offset.current - delta);
    };
    if (!canvas) return;
    canvas.addEventListener('wheel', onWheel, { passive: false });
    const sizes = new ResizeObserver(() => setVisibleWidth(canvas.clientWidth));
    sizes.observe(canvas);
    return () => {
      canvas.removeEventListener('wheel', onWheel);
      sizes.disconnect();
    };
  }, [panTo]);

  useEffect(() => {
    let movesUntil = 0;
    const moveStrip = (distance: number) => {
      if (performance.now() < movesUntil) return;
      movesUntil = performance.now() + PAN_MS;
      panTo(offset.current + (limits.current.isRtl ? -distance : distance), PAN_MS);
    };
    onPanActions({ moveLeft: () => moveStrip(PAN_STEP), moveRight: () => moveStrip(-PAN_STEP) });
    return () => onPanActions(null);
  }, [panTo, onPanActions]);
  return { element, panTo };
}
