/*
 * Answers the two requests that turn a plugin into the draft of a Space's profile: one to review
 * it, one to convert it. Nothing is kept between them, so a conversion reads the plugin again and
 * compares its digest with the one that the page was shown. The answer of each successful
 * conversion is stored by its request ID.
 */
import type { AgentPluginConversion } from '#api/agent-plugins.ts';
import { createTurns } from '#api/turns.ts';
import type {
  WorkspaceConfiguration,
  WorkspaceConfigurationDraft,
} from '#api/workspace-configuration.ts';
import type { Records } from '#disk/records.ts';
import { Refused, requiredText } from '../../http/routes.ts';
import { say } from '../../texts/index.ts';
import type { BackendRoutes } from '../account.ts';
import { type Configurations, newConfiguration } from '../profiles/configurations.ts';
import type { ProfileAssets } from '../profiles/profile-assets.ts';
import { readPlugin } from './plugin-files.ts';
import { type ReviewedPlugin, reviewPlugin } from './review-plugin.ts';

interface PluginPlaces {
  configurations: Configurations;
  records: Records;
  assets: ProfileAssets;
}

export function pluginRoutes({ configurations, records, assets }: PluginPlaces): BackendRoutes {
  const conversions = records.table<AgentPluginConversion>('plugin_conversions');
  const inTurn = createTurns();
  const read = (body: { source_path?: string }) =>
    readPlugin(requiredText(body, 'source_path'))
      .then(reviewPlugin)
      .catch((error: Error) => {
        // Refusals keep their own status. Any other error, such as a symbolic link within a skill,
        // reaches the page as a 422 with its message.
        throw error instanceof Refused ? error : new Refused(422, error.message);
      });

  return {
    'POST /workspace-bundles/agent-plugins:inspect': async ({ body }) => (await read(body)).review,
    'POST /workspace-bundles/agent-plugins:convert': ({ body }) =>
      inTurn(async () => {
        const requestId = requiredText(body, 'client_request_id');
        const made = conversions.get(requestId);
        // This comes before all other checks, since a repeated request would fail them: its first
        // run has already raised the draft's version.
        if (made) return made;
        const spaceId = requiredText(body, 'target_space_id');
        const plugin = await read(body);
        const { review_digest, convertible } = plugin.review;
        if (review_digest !== body.expected_review_digest) {
          throw new Refused(409, {
            code: 'review_changed',
            message: say('The Agent Plugin has changed since it was reviewed. Select it again.'),
          });
        }
        if (!convertible) throw new Refused(422, say("This Agent Plugin can't be converted"));

        // The new files stay provisional until `accept`, so a failure in between can still be
        // undone by `discard`.
        const draft = await assets.replace(spaceId, plugin.converted);
        try {
          const former = configurations.draft(spaceId);
          const document = toConfiguration(plugin, former);
          // Throws if the draft's version isn't the expected one. It has to come before `accept`,
          // or a refused conversion would already have replaced the Space's files.
          configurations.save(spaceId, document, body.expected_target_draft_version);
          await draft.accept();
          const { id: slug, revision: version } = document.metadata;
          return conversions.put(requestId, { slug, version, target_space_id: spaceId });
        } finally {
          // This runs after a success too, so discarding an accepted draft must do no harm.
          await draft.discard();
        }
      }),
  };
}

/**
 * Creates a profile with one agent that has everything from the plugin. An existing profile keeps
 * its name and permissions.
 */
function toConfiguration(
  { review, servers }: ReviewedPlugin,
  { persisted, document: former }: WorkspaceConfigurationDraft,
): WorkspaceConfiguration {
  // The slug comes from this name too, so a plugin without one gets `agent-plugin`.
  const first = newConfiguration(review.metadata.name || 'Agent Plugin');
  const agent = { id: 'agent_1', role: 'worker', modelProfile: 'default' };
  // Agents, skills and servers of a former profile are replaced, not merged.
  return {
    metadata: persisted ? former.metadata : first.metadata,
    spec: {
      ...first.spec,
      permissions: former.spec.permissions,
      git: former.spec.git,
      agents: [agent],
      skills: review.skills.map(({ id }) => ({
        ref: `bundle://skills/${id}/SKILL.md`,
        assignTo: [agent.id],
      })),
      mcpServers: servers.map(({ shown: { id }, secretSlots }) => ({
        id,
        definition: `bundle://mcp/${id}.json`,
        secretSlots,
        assignTo: [agent.id],
      })),
    },
  };
}
