export { useIsNarrowerThan } from '../narrow-element.ts';
export { uploadAttachment } from './attachments/attach-files.ts';
export { BottomBox, type BottomBoxProps, type BottomBoxState } from './bottom-box.tsx';
export { focusAtEnd } from './rich-input/focus-at-end.ts';
export {
  type ApprovalScope,
  buildLegacyApprovalVariant,
  type ControlVariant,
  resolveComposerVariant,
} from './surfaces/control-variant.ts';
