import { joinClassNames } from '#page/kit/components/class-names.ts';
import {
  CHIP_BASE_CLASS,
  CONNECTOR_CHIP_CLASS,
  hashChipText,
  SKILL_CHIP_CLASSES,
} from '#page/kit/rich-text.ts';

interface Props {
  /** As written in a message, such as "#report" or "@slack". */
  text: string;
  title?: string;
}

export function SkillChip({ text, title }: Props) {
  const color = SKILL_CHIP_CLASSES[hashChipText(text) % SKILL_CHIP_CLASSES.length];
  return (
    <span title={title} className={joinClassNames(CHIP_BASE_CLASS, color)}>
      {text}
    </span>
  );
}

export function ConnectorChip({ text }: Pick<Props, 'text'>) {
  return <span className={joinClassNames(CHIP_BASE_CLASS, CONNECTOR_CHIP_CLASS)}>{text}</span>;
}
