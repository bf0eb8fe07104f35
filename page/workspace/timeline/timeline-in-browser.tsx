/*
 * Mounts the chat timeline alone in a scrolling area of window height and puts a `timeline` object
 * on the window, through which a test feeds it events. Each event told is filled out, normalized
 * and enqueued in the event store of one fixed project, the same whose id the mounted timeline is
 * given.
 */
import { useRef } from 'react';
import { createRoot } from 'react-dom/client';
import '#page/foundation/texts/translation.ts';
import '#page/styles.css';
import { getProjectEventStore } from '#page/run-engine/events/index.ts';
import { normalizeRunEvent } from '#page/run-engine/events/run-event.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import ChatTimeline from './chat-timeline.tsx';

// The page under test in timeline.browser.test.ts.

const PROJECT = 'project';
let sequence = 0;

const timeline = {
  /** Adds an event to the run's journal. */
  tell: (run_id: string, event_type: string, payload: object) => {
    // Raised before use, so the first event gets the id "1" and sequence 1. The id, order, version
    // and creation time all come from this one counter, which the runs share.
    sequence += 1;
    const event = { event_id: `${sequence}`, project_id: PROJECT, run_id, event_type, sequence };
    const rest = { run_version: sequence, payload, legacy_step: null, created_at: sequence };
    getProjectEventStore(PROJECT).enqueue(normalizeRunEvent({ ...event, ...rest }));
  },
};
export type TestedTimeline = typeof timeline;
Object.assign(window, { timeline });

function Screen() {
  const scrollArea = useRef<HTMLDivElement>(null);
  return (
    <div ref={scrollArea} id="scroll-area" style={{ height: '100vh', overflowY: 'auto' }}>
      <ChatTimeline projectId={PROJECT} scrollContainerRef={scrollArea} scrollBottomInsetPx={128} />
    </div>
  );
}

getProjectStore().createProject({ id: PROJECT, name: 'Tea' });
createRoot(document.body.appendChild(document.createElement('div'))).render(<Screen />);
