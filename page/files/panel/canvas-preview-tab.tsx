/*
 * Shows a small flow chart with two connected nodes that the user can move, connect and extend
 * with edges. Nodes and edges live in the component's own state, so nothing is saved.
 */
import {
  addEdge,
  Background,
  BackgroundVariant,
  Controls,
  type Edge,
  MiniMap,
  type Node,
  ReactFlow,
  useEdgesState,
  useNodesState,
} from '@xyflow/react';
import { type CSSProperties, useMemo } from 'react';
import '@xyflow/react/dist/style.css';
import { translate } from '#page/foundation/texts/translation.ts';

/**
 * A function rather than a constant, so that the labels are translated when the canvas is shown
 * and not when the module is loaded.
 */
const startNodes = (): Node[] => [
  {
    id: 'start',
    type: 'input',
    position: { x: 0, y: 40 },
    data: { label: translate('layout.canvas-start') },
  },
  { id: 'idea', position: { x: 220, y: 160 }, data: { label: translate('layout.canvas-idea') } },
];
const DEMO_CANVAS_EDGES: Edge[] = [{ id: 'start-idea', source: 'start', target: 'idea' }];

/**
 * The cast is needed because the type of React's styles doesn't know custom properties.
 */
const SURFACE = { '--xy-background-color': 'transparent' } as CSSProperties;

/** A canvas to try out. What is drawn on it lasts until the tab is left. */
export default function CanvasPreviewTab() {
  // The nodes are only a starting value, so they are built once and not on each render.
  const [nodes, , onNodesChange] = useNodesState(useMemo(startNodes, []));
  const [edges, setEdges, onEdgesChange] = useEdgesState(DEMO_CANVAS_EDGES);
  return (
    <ReactFlow
      fitView
      style={SURFACE}
      proOptions={{ hideAttribution: true }}
      nodes={nodes}
      edges={edges}
      onNodesChange={onNodesChange}
      onEdgesChange={onEdgesChange}
      onConnect={(connection) => setEdges((shown) => addEdge(connection, shown))}
    >
      <Background variant={BackgroundVariant.Dots} gap={16} size={1} />
      <MiniMap pannable zoomable />
      <Controls />
    </ReactFlow>
  );
}
