/*
 * Shows the enabled skills from the skills store in a picker list with a single group and no
 * heading. The composer's text and the toggle handler pass straight through from the props.
 */
import { useTranslation } from 'react-i18next';
import { openSettingsSection } from '#page/foundation/settings-request.ts';
import { useSkillsStore } from '#page/skills/index.ts';
import { SkillChip } from '../../mention-chips.tsx';
import { skillToken } from '../../mentions-in-text.tsx';
import { PickerList, type PickerProps } from './picker-list.tsx';

export function SkillPicker(props: PickerProps) {
  const { t } = useTranslation();
  const skills = useSkillsStore((state) => state.skills);
  // A disabled skill gets no row, even if the text already mentions it. With none enabled, the
  // list offers the way to the skill settings.
  const items = skills
    .filter(({ enabled }) => enabled)
    .map((skill) => ({ id: skill.id, name: skill.name, token: skillToken(skill) }));
  return (
    <PickerList
      {...props}
      title={t('chat.input-attach-skills')}
      groups={[{ id: 'skills', items }]}
      renderTag={({ token }) => <SkillChip text={token} />}
      emptyLabel={t('chat.no-skills-added')}
      emptyActionLabel={t('chat.input-attach-manage-skills')}
      onEmptyAction={() => openSettingsSection('skills')}
    />
  );
}
