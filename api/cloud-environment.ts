/**
 * Where the standalone cloud is found. It never changes: the page's stored sessions belong to the
 * address of their cloud.
 */
export const CLOUD_PORT = 46_517;

/** The environment variables with which the standalone cloud is started. */
export const CLOUD_ENVIRONMENT = {
  port: 'QUELIX_CLOUD_PORT',
  /** Where every program of this computer reaches it, if that isn't where the page does. */
  address: 'QUELIX_CLOUD_ADDRESS',
  /** Folder of everything it stores. */
  data: 'QUELIX_CLOUD_DATA',
  /** The pages that may use it, separated by spaces. */
  pageOrigins: 'QUELIX_PAGE_ORIGINS',
} as const;

/** Set to "1", both standalone services take the control requests of tests. */
export const TEST_CONTROL = 'QUELIX_TEST_CONTROL';
