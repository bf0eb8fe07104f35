/** The record of a user who has never signed in on this machine. */
const FIRST_RECORD = {
  state: {
    token: null,
    username: null,
    email: null,
    user_id: null,
    appearance: 'light',
    language: 'system',
    isFirstLaunch: true,
    modelType: 'cloud',
    cloud_model_type: 'gpt-5.4',
    initState: 'carousel',
    share_token: null,
    workerListData: {},
  },
  version: 0,
};

const PREPARED = 'quelix-installation-prepared';

type Store = Pick<Storage, 'getItem' | 'setItem'>;

/**
 * Makes the page start with its installation screen. Leaves the rest of the saved record alone.
 * Must run before the page's store reads it.
 */
export function prepareInstallationScreen(storage: Store, windowStorage: Store): void {
  try {
    // After a reload, the record says whether the user is past that screen.
    if (windowStorage.getItem(PREPARED)) return;
    windowStorage.setItem(PREPARED, 'true');
    const saved = storage.getItem('auth-storage');
    const record = saved ? JSON.parse(saved) : FIRST_RECORD;
    record.state.initState = 'carousel';
    storage.setItem('auth-storage', JSON.stringify(record));
  } catch (error) {
    console.error('Could not prepare the installation screen', error);
  }
}
