/*
 * Creates a remote control link for the current Space and reports the outcome in toasts.
 * createLink first rules out what can't work, then waits for the desktop's bridge, asks the cloud
 * for a session and stores the link before copying its address. A sign-out can happen during any
 * of these waits, so it is watched from before the first one, and a link that arrives too late is
 * revoked instead of stored. Failures end in one of two reports: one for a bridge that never got
 * ready, one for errors thrown on the way.
 */
import { noticeLeaving } from '#page/foundation/account/auth-store.ts';
import { buildSettings } from '#page/foundation/build-settings.ts';
import { getConnectionConfig } from '#page/foundation/requests/connection.ts';
import { reasonOf } from '#page/foundation/requests/service-response.ts';
import { isNonLegacySpace } from '#page/foundation/spaces/space-kinds.ts';
import { getSpaceStore } from '#page/foundation/spaces/space-store.ts';
import { translate } from '#page/foundation/texts/translation.ts';
import { toast } from '#page/kit/components/toaster.tsx';
import { copyText } from '#page/kit/copying.ts';
import { getProjectStore } from '#page/run-engine/projects/index.ts';
import { resolveDesktopInstanceId } from '../desktop/desktop-instance-id.ts';
import { getLastBridgeError, waitForRemoteControlBridge } from '../desktop/readiness.ts';
import { parseRemoteControlLinkToken } from '../link-token.ts';
import { createRemoteControlSession } from '../sessions-api.ts';
import { addLink, revokeForgotten } from './active-links.ts';

const LONGEST_TITLE = 80;
const NOTICE_MS = 10_000;

/** Creates a link to the Space and session that the user is in, and puts it on the clipboard. */
export async function createLink(): Promise<void> {
  const { activeSpaceId, getSpaceById } = getSpaceStore();
  const space = getSpaceById(activeSpaceId);
  if (!buildSettings.isRemoteControlAndPluginImportEnabled) {
    return void toast.error(translate('layout.remote-control-desktop-required'));
  }
  if (!activeSpaceId) return void toast.error(translate('layout.remote-control-open-space-first'));
  if (!space || !isNonLegacySpace(space)) {
    return void toast.error(translate('layout.remote-control-legacy-space-unsupported'));
  }
  // Must come before the first await, or a sign-out during the wait for the bridge would go
  // unnoticed.
  const hasLeft = noticeLeaving();
  try {
    if (!(await waitForRemoteControlBridge())) return reportMissingBridge();
    // Read after the wait, so the link leads to the project that is open by then. The brain
    // session is sent only together with a project.
    const { activeProjectId } = getProjectStore();
    const { sessionId: brainSessionId } = getConnectionConfig();
    const title = formatRemoteControlTitle(space.name);
    const created = await createRemoteControlSession({
      desktop_instance_id: await resolveDesktopInstanceId(),
      space_id: space.id,
      ...(activeProjectId && { project_id: activeProjectId }),
      ...(activeProjectId && brainSessionId && { brain_session_id: brainSessionId }),
      title,
    });
    const { session_id: sessionId, url, expires_at: expiresAt } = created;
    const linkToken = parseRemoteControlLinkToken(url);
    const link = { sessionId, url, title, expiresAt, linkToken };
    // The user has signed out since, which revokes all of their links.
    if (hasLeft()) return revokeForgotten([link]);
    addLink(link);
    // The link is already listed, so a failed copy changes only the wording. The toast shows the
    // address either way.
    const isCopied = await copyText(url);
    const notice = isCopied
      ? translate('layout.remote-control-link-copied')
      : translate('layout.remote-control-link-created');
    toast.success(notice, { description: url, duration: NOTICE_MS });
  } catch (error) {
    // Whoever has signed out meanwhile is not told about a link they no longer expect.
    if (!hasLeft()) reportFailure(error);
  }
}

/** The Space's name, as far as it fits. */
function formatRemoteControlTitle(name: string): string {
  const title = name.trim().replace(/\s+/g, ' ') || 'Quelix Remote Control';
  if (title.length <= LONGEST_TITLE) return title;
  // A name of 90 characters is cut to 77, and the three dots bring it to 80. A space left at the
  // cut is dropped, which makes the title slightly shorter.
  return `${title.slice(0, LONGEST_TITLE - 3).trimEnd()}...`;
}

function reportMissingBridge(): void {
  const error = getLastBridgeError();
  // Only an explicit false asks for attention. With no recorded error, the bridge counts as still
  // connecting.
  const title =
    error?.retryable === false
      ? translate('layout.remote-control-needs-attention')
      : translate('layout.remote-control-still-connecting');
  const description =
    error?.code === 'device_owner_mismatch'
      ? translate('layout.remote-control-device-owner-mismatch')
      : error?.message || translate('layout.remote-control-keep-desktop-open');
  toast.error(title, { description });
}

function reportFailure(error: unknown): void {
  if (codeOf(error) !== 'BRIDGE_OFFLINE') {
    toast.error(reasonOf(error, translate('layout.remote-control-link-create-failed')));
    return;
  }
  toast.error(translate('layout.remote-control-bridge-offline'), {
    description: translate('layout.remote-control-bridge-offline-description'),
  });
}

interface Coded {
  code?: unknown;
}

/**
 * Looks for a code from the inside out: in the answer's detail, then in the answer itself, then on
 * the error. A detail that is plain text is passed over. So a BRIDGE_OFFLINE in the detail wins
 * over a general code on the error.
 */
function codeOf(error: unknown): unknown {
  const { response, code } = error as Coded & {
    response?: { data?: Coded & { detail?: Coded | string } };
  };
  const { detail, code: answered } = response?.data ?? {};
  return (typeof detail === 'object' && detail.code) || answered || code;
}
