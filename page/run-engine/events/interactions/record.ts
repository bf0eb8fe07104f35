/** A question of an agent, or its wish to be allowed something, and what became of it. */
export interface InteractionRecord extends InteractionDetails {
  readonly interactionId: string;
  readonly interactionType: string;
  /** All but "requested" are final. */
  readonly status: InteractionStatus;
  readonly projectId: string;
  readonly runId: string;
  /** These five are of the event that asked; until it comes, the first two are of the first event. */
  readonly sequence: number;
  readonly cloudCursor: number | null;
  readonly requestEventId?: string;
  readonly requestEventType?: string;
  readonly requestSource: string;
  readonly requestedAt?: string;
  /** Of the newest event. */
  readonly lastSequence: number;
  readonly lastCloudCursor: number | null;
  readonly lastEventId: string;
  readonly updatedAt: string;
}

export type InteractionStatus = 'requested' | 'resolved' | 'expired' | 'cancelled';

/** What an answer needs to know; each is as the last event gave it. */
export interface InteractionDetails {
  readonly version?: number;
  readonly approvalId?: string;
  readonly actionDigest?: string;
  readonly title?: string;
  readonly prompt?: string;
  readonly agent?: string;
  readonly operation?: string;
  readonly expiresAt?: string | number | null;
  readonly deadlineAt?: string | number | null;
  readonly allowedScopes?: readonly string[];
  readonly targetResources?: readonly string[];
  readonly displayArguments?: Readonly<Record<string, unknown>>;
  readonly ruleMatcher?: RuleMatcher | null;
  readonly options?: readonly InteractionOption[];
  readonly fields?: readonly InteractionField[];
}

export interface RuleMatcher {
  readonly actionPattern: string | null;
  readonly resourcePattern: string | null;
  readonly matcherKind: string | null;
}

export interface InteractionOption {
  readonly id: string;
  readonly label: string;
  readonly value: unknown;
  readonly description?: string;
}

export interface InteractionField {
  readonly id: string;
  readonly label: string;
  readonly type?: string;
  readonly required: boolean;
  readonly description?: string;
  readonly placeholder?: string;
  readonly options?: readonly InteractionOption[];
}
