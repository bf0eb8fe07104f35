/*
 * Mounts the real bottom box with live state in a page of its own and lets a test steer it through
 * functions on `window`. The test can write text, ask for an approval, show a plan and switch
 * spaces, then read the attached files and sent messages back. State flows as in the app: the box
 * calls its callbacks, `Screen` stores the values and passes them down again.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { queryClient } from '#page/foundation/query-client.ts';
import { offerSettingsSections } from '#page/foundation/settings-sections.ts';
import { spaceStore } from '#page/foundation/spaces/space-store.ts';
import '#page/foundation/texts/translation.ts';
import { Toaster } from '#page/kit/components/toaster.tsx';
import { ThemeProvider } from '#page/kit/theme/theme-provider.tsx';
import type { ChatAttachment } from '#page/run-engine/chat/index.ts';
import '#page/styles.css';
import type { ApprovalVariant } from './approval/control-variant.ts';
import { BottomBox } from './bottom-box.tsx';

// The page under test in bottom-box.browser.test.ts; `sent` collects the messages sent.
const sent: string[] = [];
// `openSpace` is a hoisted function declaration, so it can be used before its definition.
Object.assign(window, { sent, openSpace });

function openSpace(activeSpaceId: string): void {
  spaceStore.setState({ activeSpaceId });
}
// A space is active before the first render.
openSpace('alpha');
// This promise never settles, so the models section never finishes loading here.
offerSettingsSections({ models: () => new Promise(() => {}) });

function Screen() {
  const [value, onChange] = useState('');
  const [files, onFilesChange] = useState<ChatAttachment[]>([]);
  const textareaRef = useRef<HTMLDivElement>(null);
  const [variant, setVariant] = useState<ApprovalVariant>();
  // The action doubles as the interaction's id, so asking for two different actions gives two
  // distinct requests.
  const approvalOf = (action: string): ApprovalVariant => ({
    kind: 'approval',
    header: { title: `May I ${action}?` },
    interaction: { interaction_id: action, interaction_type: 'approval' },
    scopes: [],
    // Approving leaves the request in place; only rejecting it brings the input back.
    onApprove() {},
    onReject: () => setVariant(undefined),
  });
  const [planState, setPlanState] = useState<'confirm' | 'save'>();
  // Runs on each render, so `window.files` is the list of the latest one. A reference that a test
  // took earlier doesn't follow later changes.
  Object.assign(window, {
    files,
    plan: setPlanState,
    write: onChange,
    ask: (action: string) => setVariant(approvalOf(action)),
  });
  return (
    <main className="mx-auto mt-[500px] max-w-[600px]">
      <BottomBox
        variant={variant}
        plan={planState && { state: planState }}
        sessionMode="workforce"
        onSessionModeChange={() => {}}
        inputProps={{
          ...{ value, onChange, files, onFilesChange, textareaRef },
          draftId: 'draft',
          // Records the text and then clears the input; attached files stay in the state.
          onSend() {
            sent.push(value);
            onChange('');
          },
        }}
      />
    </main>
  );
}

createRoot(document.body.appendChild(document.createElement('div'))).render(
  <QueryClientProvider client={queryClient}>
    <ThemeProvider>
      <Screen />
      <Toaster />
    </ThemeProvider>
  </QueryClientProvider>,
);
