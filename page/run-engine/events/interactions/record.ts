/** An agent's question or request for approval, and its outcome. */
export interface InteractionRecord extends InteractionDetails {
  readonly interactionId: string;
  readonly interactionType: string;
  /** All but "requested" are final. */
  readonly status: InteractionStatus;
  readonly projectId: string;
  readonly runId: string;
  /** From here to `requestedAt`: the event that asked or, until it arrives, the first event. */
  readonly sequence: number;
  readonly cloudCursor: number | null;
  readonly requestEventId?: string;
  readonly requestEventType?: string;
  readonly requestedAt?: string;
  /** From here on: the newest event. */
  readonly lastSequence: number;
  readonly lastCloudCursor: number | null;
  readonly lastEventId: string;
  readonly updatedAt: string;
}

export type InteractionStatus = 'requested' | 'resolved' | 'expired' | 'cancelled';

/** What an answer needs to know, as of the latest event. */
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
