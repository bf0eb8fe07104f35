/*
 * Shows the result of a plugin's inspection as a column of cards, from a summary down to the list
 * of files. `PluginReview` hands parts of one review object to small components without state of
 * their own, and `Items` and `Item` give the entries a common look. Text that describes a server
 * takes a longer path: it is built line by line, each line is made safe against breaks by
 * `showOnOneLine`, and only then are the lines joined for display.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import type {
  AgentPluginReview,
  PluginNotice,
  PluginServer,
  PublicValue,
  SkippedItem,
} from '#api/agent-plugins.ts';
import { showOnOneLine } from '#api/hidden-characters.ts';
import { formatByteSize, formatNumber, joinList } from '#page/foundation/texts/formats.ts';
import { ReviewCard } from '#page/kit/components/review-card.tsx';
import { VerbatimText } from '#page/kit/components/verbatim-text.tsx';
import { LongList } from '#page/kit/long-list.tsx';
import { pluginAuthorLabel } from './plugin-texts.ts';

/** Everything that the user should know about a plugin before it is converted. */
export function PluginReview({ review }: { review: AgentPluginReview }) {
  const { t } = useTranslation();
  const { skills, mcp_servers: servers, credential_requirements: credentials, files } = review;
  // The cards for skills, servers and credentials stay when they are empty and say so, while
  // warnings and diagnostics vanish. `LongList` passes on a part of the files at a time, so its
  // child draws a list for that part only.
  return (
    <>
      <Summary review={review} />
      <ReviewCard title={t('agents.skills')}>
        <Items
          items={skills}
          keyOf={({ id }) => id}
          nothing={t('layout.agent-plugin-import-no-skills')}
        >
          {({ name, description }) => <Item title={name}>{description}</Item>}
        </Items>
        <Skipped items={review.skipped_skills} />
      </ReviewCard>
      <ReviewCard title={t('setting.mcp-servers-title')}>
        <Items
          items={servers}
          keyOf={({ id }) => id}
          nothing={t('layout.agent-plugin-import-no-mcp-servers')}
        >
          {(server) => <Server server={server} />}
        </Items>
        <Skipped items={review.skipped_mcp_servers} />
      </ReviewCard>
      <ReviewCard
        title={t('layout.agent-plugin-import-credential-requirements')}
        description={t('layout.agent-plugin-import-credential-description')}
      >
        <Items
          items={credentials}
          keyOf={({ requirement_key }) => requirement_key}
          nothing={t('layout.agent-plugin-import-no-credentials')}
        >
          {({ requirement_key, label, requirement_kind, required, description }) => (
            <Item title={label || requirement_key}>
              {requirement_kind}
              {t(`layout.agent-plugin-import-${required ? 'required' : 'optional'}-suffix`)}
              {description && <p>{description}</p>}
            </Item>
          )}
        </Items>
      </ReviewCard>
      <Notices title={t('layout.agent-plugin-import-warnings')} notices={review.warnings} />
      <Notices
        title={t('layout.agent-plugin-import-diagnostics-title')}
        description={t('layout.agent-plugin-import-diagnostics-description')}
        notices={review.diagnostics}
      />
      <ReviewCard
        title={t('layout.agent-plugin-import-file-inventory')}
        description={
          <>
            {t('layout.agent-plugin-import-file-count', { count: files.length })}{' '}
            <Code>{review.review_digest}</Code>
          </>
        }
      >
        <div className="max-h-60 overflow-y-auto">
          <LongList items={files} textOf={({ logical_path }) => logical_path} rowHeight={44}>
            {(part) => (
              <ul>
                {part.map(({ logical_path, size_bytes, content_digest }) => (
                  <li key={logical_path} className="py-1 text-ds-text-meta">
                    <span className="wrap-anywhere text-ds-ink-default-default">
                      {logical_path}
                    </span>{' '}
                    {formatByteSize(size_bytes, 'familiar')} <Code>{content_digest}</Code>
                  </li>
                ))}
              </ul>
            )}
          </LongList>
        </div>
      </ReviewCard>
    </>
  );
}

function Summary({ review }: { review: AgentPluginReview }) {
  const { t } = useTranslation();
  const { name, version, description, author } = review.metadata;
  // Version and author may be absent and are filtered out below, so no separator is left dangling:
  // without both, the line ends after the schema.
  const facts = [
    t('layout.agent-plugin-import-standard'),
    `schema ${review.schema_version}`,
    version,
    pluginAuthorLabel(author),
  ];
  // Skipped skills and servers are not counted, since they are in lists of their own. The labels
  // also serve as React keys and therefore have to differ.
  const counts: [string, number][] = [
    [t('agents.skills'), review.skills.length],
    [t('setting.mcp-servers-title'), review.mcp_servers.length],
    [t('chat.files'), review.files.length],
  ];
  return (
    <ReviewCard title={name} description={facts.filter(Boolean).join(' · ')}>
      {description && <p>{description}</p>}
      <dl className="grid grid-cols-3 gap-ds-8">
        {counts.map(([label, count]) => (
          <div key={label} className="rounded-field bg-ds-neutral-subtle-default p-ds-8">
            <dt className="truncate text-ds-text-meta">{label}</dt>
            <dd className="font-semibold text-ds-ink-default-default tabular-nums">
              {formatNumber(count)}
            </dd>
          </div>
        ))}
      </dl>
      <p className="text-ds-text-meta">
        {t('layout.agent-plugin-import-source-tree-digest')}{' '}
        <Code>{review.source_tree_digest}</Code>
      </p>
      <p className="text-ds-text-meta">
        {t('layout.agent-plugin-import-converted-tree-digest')}{' '}
        <Code>{review.converted_tree_digest}</Code>
      </p>
    </ReviewCard>
  );
}

function Server({ server }: { server: PluginServer }) {
  const { t } = useTranslation();
  // The backend may leave out the arguments and names, so empty lists stand in for them and the
  // code below needs no further checks.
  const { id, name, transport, command, args = [], command_summary, cwd, url } = server;
  const { env_names = [], header_names = [] } = server;
  // Each argument gets a numbered line, so that one with a space in it does not look like two:
  // `node` with `a.js` and `--x y` gives `command: node`, `argv[0]: a.js` and `argv[1]: --x y`.
  // The summary is used only when there is no command. Absent fields leave falsy entries, which
  // the last step drops. That step must come before the join, because afterwards a break inside a
  // value could not be told from one between lines.
  const lines = [
    ...(command
      ? [`command: ${command}`, ...args.map((argument, index) => `argv[${index}]: ${argument}`)]
      : [command_summary]),
    cwd && `cwd: ${cwd}`,
    url && `URL: ${url}`,
    ...(server.public_environment ?? []).flatMap((value) => valueLines('env', value)),
    ...(server.public_headers ?? []).flatMap((value) => valueLines('header', value)),
  ].flatMap((line) => (line ? [showOnOneLine(line)] : []));
  // The id stands in for a missing name. The box for the lines is left out when there are none,
  // and it always runs left to right, so that commands read correctly in a right-to-left language
  // too.
  return (
    <Item title={name || id}>
      <p>{transport || t('layout.agent-plugin-import-transport-undeclared')}</p>
      {lines.length > 0 && (
        <pre
          dir="ltr"
          className="wrap-anywhere mt-1 whitespace-pre-wrap rounded-field bg-ds-neutral-subtle-default p-ds-8 font-mono text-ds-ink-default-default"
        >
          <VerbatimText text={lines.join('\n')} />
        </pre>
      )}
      {env_names.length > 0 && (
        <p>{t('layout.agent-plugin-import-environment-names', { names: listOf(env_names) })}</p>
      )}
      {header_names.length > 0 && (
        <p>{t('layout.agent-plugin-import-header-names', { names: listOf(header_names) })}</p>
      )}
    </Item>
  );
}

/**
 * Each name is treated before joining, so that a line break in one cannot disturb the sentence
 * around the list. These are names only; the values that may be shown come from `valueLines`.
 */
function listOf(names: string[]): string {
  return joinList(names.map(showOnOneLine));
}

function valueLines(
  kind: 'env' | 'header',
  { name, value, truncated, value_digest }: PublicValue,
): string[] {
  const shown = `${kind} ${name} = ${value}`;
  // A shortened value is marked with an ellipsis and followed by its digest, by which two long
  // values with the same beginning can be told apart. A complete value gives one line, and its
  // digest is not shown.
  return truncated ? [`${shown}…`, `sha256: ${value_digest}`] : [shown];
}

/**
 * Draws nothing for an empty list, so the cards need no condition around it.
 */
function Skipped({ items }: { items: SkippedItem[] }) {
  const { t } = useTranslation();
  return items.map(({ id, name, logical_path, reason_code, reason }) => {
    // Falls back from name to id to path, as a skipped item may lack the first two. The key adds
    // the path, because two items can share a title.
    const title = name || id || logical_path || '';
    return (
      <Item
        key={`${title} ${logical_path}`}
        title={t('layout.agent-plugin-import-skipped-item', { name: title })}
      >
        {reason_code}: {reason}
      </Item>
    );
  });
}

interface NoticesProps {
  title: string;
  description?: string;
  notices: PluginNotice[];
}

function Notices({ title, description, notices }: NoticesProps) {
  // Without notices there is no card at all, not even its title.
  if (notices.length === 0) return null;
  return (
    <ReviewCard title={title} description={description}>
      <ul className="flex flex-col gap-ds-8">
        {notices.map(({ code, severity, message, logical_path }) => (
          <li key={`${code} ${logical_path} ${message}`}>
            <Item title={message}>
              {severity.toUpperCase()} · {code}
              {logical_path && ` · ${logical_path}`}
            </Item>
          </li>
        ))}
      </ul>
    </ReviewCard>
  );
}

/**
 * `children` is a function that draws one entry, so the type of the entries carries over from
 * `items` to `keyOf` and to the drawing code.
 */
interface ItemsProps<Entry> {
  items: Entry[];
  /**
   * Has to be unique within the list, since it becomes the React key.
   */
  keyOf: (item: Entry) => string;
  nothing: string;
  children: (item: Entry) => ReactNode;
}

/**
 * Shows either the text for an empty list or the entries, never both.
 */
function Items<Entry>({ items, keyOf, nothing, children }: ItemsProps<Entry>) {
  if (items.length === 0) return <p>{nothing}</p>;
  return (
    <ul className="flex flex-col gap-ds-8">
      {items.map((item) => (
        <li key={keyOf(item)}>{children(item)}</li>
      ))}
    </ul>
  );
}

/**
 * May break anywhere, even inside a word, so that long names and paths from a plugin do not widen
 * the card.
 */
function Item({ title, children }: { title: string; children?: ReactNode }) {
  return (
    <div className="wrap-anywhere text-ds-text-meta">
      <p className="font-medium text-ds-ink-default-default text-ds-text-base">{title}</p>
      {children}
    </div>
  );
}

/**
 * Meant for digests, which have no spaces and would otherwise run over the edge.
 */
function Code({ children }: { children: string }) {
  return <code className="wrap-anywhere font-mono">{children}</code>;
}
