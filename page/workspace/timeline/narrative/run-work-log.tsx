/*
 * Draws the foldable log of a run, with agents as groups and other entries as single items.
 * RunWorkLog works out the shared activity state once and hands it to each entry; WorkLogEntry
 * then picks a group, the open plan or an item view. Long logs go through LongList, which gets a
 * text for each entry and an estimated row height. Groups and single items end in the same
 * NarrativeItemView, so an item looks alike in both places.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { LongList } from '#page/kit/long-list.tsx';
import { ARRIVING_CLASS } from '../../arriving.ts';
import { useDisclosure } from '../../chat/messages/cards/use-disclosure.ts';
import { FoldRow } from '../../chat/messages/work-log/fold-row.tsx';
import { RowTitle } from '../../chat/messages/work-log/tool-rows.tsx';
import { WorkLogFrame } from '../../chat/messages/work-log/work-log-frame.tsx';
import {
  type Narrative,
  type NarrativeEntry,
  type NarrativeGroup,
  shownAgentName,
} from '../../run-reader/index.ts';
import { NarrativeItemView } from './narrative-item-view.tsx';

/** A sentence and what followed from it, in pixels. */
const ENTRY_HEIGHT = 56;

interface Props {
  narrative: Narrative;
  /** Tells how long the run has taken. */
  title: ReactNode;
  /** The run isn't over. */
  isLive: boolean;
  isPaused: boolean;
  /** Stands in place of the plan that the user has yet to confirm. */
  openPlan?: ReactNode;
}

/** What the agents did in a run, in their own words. It folds away when the run is over. */
export function RunWorkLog(props: Props) {
  const { narrative, title, isLive, isPaused, openPlan } = props;
  const { entries, skippedCount } = narrative;
  const [isOpen, toggle] = useDisclosure(isLive);
  const runActive = isLive && !isPaused;
  // Searches backwards, because single items may follow the last group. In a live run only this
  // group is open by default, compared by identity; after the run all groups are.
  const latestGroup = entries.findLast((entry) => entry.kind === 'agent');
  // The id is withheld when the run is paused or over, which removes the mark of the running call
  // from all rows below.
  const shared = {
    runActive,
    latestRunningCallId: runActive ? narrative.latestRunningCallId : undefined,
  };
  return (
    <WorkLogFrame title={title} isOpen={isOpen} onToggle={toggle}>
      <LongList
        items={entries}
        textOf={entryText}
        rowHeight={ENTRY_HEIGHT}
        skippedCount={skippedCount}
      >
        {(part) =>
          part.map((entry) => (
            <div key={entry.id} className={ARRIVING_CLASS}>
              <WorkLogEntry
                entry={entry}
                isOpenByDefault={!isLive || entry === latestGroup}
                openPlan={openPlan}
                {...shared}
              />
            </div>
          ))
        }
      </LongList>
    </WorkLogFrame>
  );
}

interface EntryProps extends Omit<GroupProps, 'group'> {
  entry: NarrativeEntry;
  openPlan: ReactNode;
}

function WorkLogEntry({ entry, isOpenByDefault, openPlan, ...shared }: EntryProps) {
  if (entry.kind === 'agent') {
    return <NarrativeAgentGroup group={entry} isOpenByDefault={isOpenByDefault} {...shared} />;
  }
  // The plan's own item view draws nothing, so its place in the story goes to the card passed in.
  // Without an open plan this is undefined, and the entry stays empty.
  return entry.item.kind === 'plan' ? (
    openPlan
  ) : (
    <NarrativeItemView item={entry.item} {...shared} />
  );
}

/**
 * A group is represented by its agent's name alone, not by its items. A segment gives narration
 * and label on two lines, an item with a call gives the call's title, and the rest give their
 * node's title or an empty string.
 */
function entryText(entry: NarrativeEntry): string {
  if (entry.kind === 'agent') return entry.agentName;
  const { item } = entry;
  if (item.kind === 'segment') return `${item.narration}\n${item.label}`;
  return 'call' in item ? item.call.title : (item.node.title ?? '');
}

interface GroupProps {
  group: NarrativeGroup;
  isOpenByDefault: boolean;
  runActive: boolean;
  latestRunningCallId: string | undefined;
}

function NarrativeAgentGroup({ group, isOpenByDefault, ...shared }: GroupProps) {
  const { t } = useTranslation();
  const { items, agentName, isNoteworthy, latestRunningCallId } = group;
  // A noteworthy group asks to be open even when it isn't the latest one.
  const [isOpen, toggle] = useDisclosure(isOpenByDefault || isNoteworthy);
  // The check for undefined is needed because both ids are undefined when nothing runs, and two
  // undefined values would otherwise count as a match.
  const hasLatestCall =
    latestRunningCallId !== undefined && latestRunningCallId === shared.latestRunningCallId;
  // Uses `||` so that an empty name gets the translated default too.
  const name = shownAgentName(agentName) || t('chat.agent');
  return (
    <FoldRow
      open={isOpen}
      onToggle={toggle}
      className="font-medium"
      title={
        <RowTitle
          text={name}
          isLive={!isOpen && hasLatestCall}
          className="text-ds-ink-muted-default"
        />
      }
    >
      <div className="ms-[7px] border-ds-hairline-subtle-default border-s ps-4">
        {items.map((item) => (
          <div key={item.id} className={ARRIVING_CLASS}>
            <NarrativeItemView item={item} {...shared} />
          </div>
        ))}
      </div>
    </FoldRow>
  );
}
