import { useTranslation } from 'react-i18next';
import { openSettingsSection } from '#page/foundation/settings-request.ts';
import { toSkillDirName } from '#page/foundation/skills/skill-names.ts';
import { useSkillsStore } from '#page/foundation/skills/skills-store.ts';
import { joinClassNames } from '#page/kit/components/class-names.ts';
import { CHIP_BASE_CLASS, hashChipText, SKILL_CHIP_CLASSES } from '#page/kit/rich-text.ts';
import { laterScreens } from '../../../later-screens.ts';
import { PickerList, type PickerProps } from './picker-list.tsx';

export function SkillPicker(props: PickerProps) {
  const { t } = useTranslation();
  const skills = useSkillsStore((state) => state.skills);
  const items = skills
    .filter(({ enabled }) => enabled)
    .map(({ id, name, skillDirName }) => ({
      id,
      name,
      token: `#${skillDirName || toSkillDirName(name)}`,
    }));
  return (
    <PickerList
      {...props}
      title={t('chat.input-attach-skills')}
      groups={[{ id: 'skills', items }]}
      renderTag={({ token }) => (
        <span
          className={joinClassNames(
            CHIP_BASE_CLASS,
            SKILL_CHIP_CLASSES[hashChipText(token) % SKILL_CHIP_CLASSES.length],
          )}
        >
          {token}
        </span>
      )}
      emptyLabel={t('chat.no-skills-added')}
      emptyActionLabel={t('chat.input-attach-manage-skills')}
      onEmptyAction={laterScreens.hasToolSettings ? () => openSettingsSection('skills') : undefined}
    />
  );
}
