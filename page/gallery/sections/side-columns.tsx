/*
 * Shows a sidebar beside a content column with two row headers and a strip of icons. Two pieces of
 * state in SideColumns drive it: the button in the first header folds the sidebar, and the button
 * at its other end adds sessions to the list. The fold flag sets the width of the wrapper and is
 * also passed to the navigation items, so the two change in the same render.
 */
import { Home, MoreHorizontal, PanelLeft, Plus, Settings2, Zap } from 'lucide-react';
import { useState } from 'react';
import {
  CURSOR_ICON,
  LARK_ICON,
  TELEGRAM_ICON,
  VSCODE_ICON,
  WHATSAPP_ICON,
} from '#page/kit/brand-icons/index.ts';
import { Badge } from '#page/kit/components/badge.tsx';
import { Button } from '#page/kit/components/button.tsx';
import { IconGlyph } from '#page/kit/components/icon-glyph.tsx';
import { RowHeader } from '#page/kit/components/row-header.tsx';
import {
  SidebarGroup,
  SidebarPanel,
  SidebarScrollArea,
  SidebarSection,
  SidebarSeparator,
} from '#page/kit/components/sidebar.tsx';
import { SidebarNavItem } from '#page/kit/components/sidebar-nav-item.tsx';

/**
 * The icon values are used both as image sources and as React keys, so two equal entries would
 * clash.
 */
const LOGOS = [LARK_ICON, TELEGRAM_ICON, WHATSAPP_ICON, CURSOR_ICON, VSCODE_ICON];

/**
 * The session rows are keyed by their generated names, such as "Session 4". Since the list grows
 * at the end, rows already there keep their identity when more are added.
 */
export default function SideColumns() {
  // Chooses between a wrapper of 48 and one of 240 pixels. The panel does not measure itself, so
  // an item added to the sidebar needs the flag as well, or it would keep its wide form in the
  // narrow column.
  const [folded, setFolded] = useState(false);
  // A count, not a list: the names are derived from it while rendering. Six rows at first become
  // nine after one press and twelve after two, enough to make the list outgrow its scroll area.
  const [sessions, setSessions] = useState(6);
  // While folded, the group label evaluates to false instead of a text, so no heading is passed.
  // In the session list, index 0 gets a dot in the attention tone, index 1 one in the default
  // tone, and from index 2 on the dot is off. The second header takes its title as an element
  // through titleAsChild and uses the adaptive height, since two lines of text have to fit.
  return (
    <div className="flex h-[480px] gap-4">
      <div className={folded ? 'w-[48px]' : 'w-[240px]'}>
        <SidebarPanel ariaLabel="Spaces">
          <SidebarSection>
            <SidebarNavItem
              active
              ariaCurrentPage
              folded={folded}
              leading={<IconGlyph icon={Home} />}
              label="Home"
              tooltip="Home"
              tooltipEnabledWhenCollapsed
            />
            <SidebarNavItem
              folded={folded}
              leading={<IconGlyph icon={Zap} />}
              label="Automations"
              trailing={<Badge size="xs">3</Badge>}
            />
            <SidebarNavItem
              disabled
              folded={folded}
              leading={<IconGlyph icon={Settings2} />}
              label="Settings"
            />
          </SidebarSection>
          <SidebarSeparator />
          <SidebarSection grow="fill">
            <SidebarScrollArea>
              <SidebarGroup label={!folded && 'Sessions'}>
                {Array.from({ length: sessions }, (_, index) => `Session ${index + 1}`).map(
                  (name, index) => (
                    <SidebarNavItem
                      key={name}
                      layout="split"
                      folded={folded}
                      leading={<IconGlyph icon={PanelLeft} />}
                      label={`${name} with a rather long name`}
                      showNotificationDot={index < 2}
                      notificationDotTone={index === 0 ? 'attention' : 'default'}
                      notificationDotClassName="size-2"
                      endAction={
                        <Button size="icon" variant="ghost" aria-label={`More about ${name}`}>
                          <MoreHorizontal />
                        </Button>
                      }
                    />
                  ),
                )}
              </SidebarGroup>
            </SidebarScrollArea>
          </SidebarSection>
        </SidebarPanel>
      </div>
      <div className="flex min-w-0 flex-1 flex-col rounded-[16px] bg-ds-neutral-default-default">
        <RowHeader
          leading={
            <Button
              size="icon"
              variant="ghost"
              aria-label="Fold the sidebar"
              onClick={() => setFolded(!folded)}
            >
              <PanelLeft />
            </Button>
          }
          title="Quarterly report"
          actions={
            <Button size="sm" variant="secondary" onClick={() => setSessions(sessions + 3)}>
              <Plus /> Sessions
            </Button>
          }
        />
        <RowHeader
          height="adaptive"
          border={false}
          titleAsChild
          title={
            <div className="py-2">
              <h3 className="font-semibold">An adaptive header</h3>
              <p className="text-ds-ink-muted-default">Grows with its title.</p>
            </div>
          }
        />
        <div className="flex items-center gap-4 p-4">
          {(['main-compact', 'main', 'detailed'] as const).map((recipe) => (
            <IconGlyph key={recipe} icon={Home} recipe={recipe} />
          ))}
          {LOGOS.map((logo) => (
            <img key={logo} src={logo} alt="" className="size-5" />
          ))}
        </div>
      </div>
    </div>
  );
}
