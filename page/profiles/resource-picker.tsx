/*
 * Offers templates for a new entry and turns the chosen one into a filled-in editor. The small
 * factories build options whose `choose` returns a changed copy of the editor, and OPTIONS groups
 * them by resource kind. ResourcePicker lists the group for the editor's kind and, on a click,
 * passes on the result with the step set to 'editor'.
 */
import {
  Brain,
  FileText,
  FolderOpen,
  Globe,
  HardDrive,
  type LucideIcon,
  MessageSquare,
  Package,
  Plug,
  Search,
  StickyNote,
} from 'lucide-react';
import { useTranslation } from 'react-i18next';
import type { ContextKind } from '#api/workspace-configuration.ts';
import type { ResourceKind } from './document.ts';
import { type EditorOf, type ResourceEditor, withContextKind } from './resource-editor.ts';

interface Option<Kind extends ResourceKind> {
  word: Word;
  Icon: LucideIcon;
  /**
   * Needn't set the step, as ResourcePicker does that for each option.
   */
  choose(editor: EditorOf<Kind>): EditorOf<Kind>;
}

/**
 * Each word is part of two translation keys: 'github' leads to `layout.workspace-resource-github`
 * and `layout.workspace-resource-github-description`. A new word needs both texts.
 */
type Word =
  | 'local-folder'
  | 'bundled-file'
  | 'inline-text'
  | 'connection-query'
  | 'artifact-reference'
  | 'memory-scope'
  | 'browse-registry'
  | 'bundle-skill'
  | 'github'
  | 'slack'
  | 'google-drive'
  | 'custom-connector'
  | 'mcp-registry'
  | 'bundle-definition';

const context = (word: Word, Icon: LucideIcon, kind: ContextKind): Option<'context'> => ({
  word,
  Icon,
  choose: (editor) => withContextKind(editor, kind),
});
const skill = (word: Word, Icon: LucideIcon, ref: string): Option<'skill'> => ({
  word,
  Icon,
  // Replaces the whole item, so agents assigned before a return to the picker are dropped.
  choose: (editor) => ({ ...editor, item: { ref, assignTo: [] } }),
});
const connector = (word: Word, Icon: LucideIcon, type: string): Option<'connector'> => ({
  word,
  Icon,
  // Keeps the id and the grants and sets the other two fields: 'slack' gives the connector 'slack'
  // and the slot 'slack_connection'.
  choose: (editor) => ({
    ...editor,
    item: { ...editor.item, connector: type, connectionSlot: `${type}_connection` },
  }),
});
const server = (
  word: Word,
  Icon: LucideIcon,
  definitionOf: (id: string) => string,
): Option<'mcp'> => ({
  word,
  Icon,
  choose: (editor) => ({
    ...editor,
    item: { ...editor.item, definition: definitionOf(editor.item.id) },
  }),
});

/**
 * Has no type annotation, so that its keys stay exact and `canPick` can narrow a kind to them. The
 * order within a group is the order on the page.
 */
const OPTIONS = {
  context: [
    context('local-folder', FolderOpen, 'local_path_slot'),
    context('bundled-file', FileText, 'bundle_asset'),
    context('inline-text', StickyNote, 'inline'),
    context('connection-query', Search, 'connection_query'),
    context('artifact-reference', Package, 'artifact_ref'),
    context('memory-scope', Brain, 'memory_scope'),
  ],
  skill: [
    skill('browse-registry', Globe, 'registry://skills/new-skill@1.0.0'),
    skill('bundle-skill', Package, 'bundle://skills/new-skill/SKILL.md'),
  ],
  connector: [
    connector('github', Plug, 'github'),
    connector('slack', MessageSquare, 'slack'),
    connector('google-drive', HardDrive, 'google_drive'),
    connector('custom-connector', Plug, 'custom'),
  ],
  mcp: [
    server('mcp-registry', Globe, () => 'registry://mcp/new-server@1.0.0'),
    server('bundle-definition', Package, (id) => `bundle://mcp/${id}.json`),
  ],
};

/** Whether a new entry of this kind starts from one of several templates. */
export function canPick(kind: ResourceKind): kind is keyof typeof OPTIONS {
  // True for the four keys above and false for 'environment', 'instruction' and 'agent'. The
  // panel's Back button depends on this too, so a new group also enables the way back to the
  // picker.
  return kind in OPTIONS;
}

interface ResourcePickerProps {
  editor: ResourceEditor;
  onChange: (editor: ResourceEditor) => void;
}

export function ResourcePicker({ editor, onChange }: ResourcePickerProps) {
  const { t } = useTranslation();
  if (!canPick(editor.kind)) return null;
  // Each kind has options of its own.
  const options = OPTIONS[editor.kind] as unknown as {
    /**
     * TypeScript can't link the looked-up group to the editor's kind, hence the cast. It holds
     * because both come from the same `editor`, so `choose` gets the kind it was written for.
     */
    word: Word;
    Icon: LucideIcon;
    choose(editor: ResourceEditor): ResourceEditor;
  }[];
  return (
    <div className="grid gap-ds-8">
      {options.map(({ word, Icon, choose }) => {
        const title = t(`layout.workspace-resource-${word}`);
        return (
          <button
            key={word}
            type="button"
            aria-label={title}
            onClick={() => onChange({ ...choose(editor), step: 'editor' })}
            className="flex cursor-pointer items-center gap-ds-12 rounded-card border border-ds-hairline-default-default bg-ds-neutral-default-default p-ds-12 text-start outline-none transition-colors hover:bg-ds-neutral-default-hover focus-visible:ring-2 focus-visible:ring-ds-ring-focus"
          >
            <Icon aria-hidden className="size-icon-md shrink-0 text-ds-ink-muted-default" />
            <span className="min-w-0">
              <span className="block font-semibold">{title}</span>
              <span className="block text-ds-ink-muted-default text-ds-text-meta">
                {t(`layout.workspace-resource-${word}-description`)}
              </span>
            </span>
          </button>
        );
      })}
    </div>
  );
}
