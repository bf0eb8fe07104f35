export { uploadAttachment } from './attachments/attach-files.ts';
export { BottomBox, type BottomBoxProps, type BottomBoxState } from './bottom-box.tsx';
export { useIsNarrowerThan } from './footer/narrow-element.ts';
export type { QueuedMessageItem } from './queued-messages.tsx';
export { focusAtEnd } from './rich-input/focus-at-end.ts';
export { BottomBoxHeader, type BottomBoxHeaderProps } from './surfaces/bottom-box-header.tsx';
export {
  type ApprovalScope,
  buildLegacyApprovalVariant,
  type ControlVariant,
  resolveComposerVariant,
} from './surfaces/control-variant.ts';
