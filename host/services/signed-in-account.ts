import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { AccountId } from '#api/user.ts';
import { claimCookies, claimProfiles, cookiesOf, profilesOf } from '#browsers/account-places.ts';
import type { Service, ServiceContext } from './service.ts';

/** Knows from the page who is signed in, and where that account's browsers keep what sites store. */
export function createSignedInAccount(
  { folders }: Pick<ServiceContext, 'folders'>,
  /** Ends what still runs for the former account. */
  onChanged: (former: AccountId) => void,
) {
  let account: AccountId = null;
  let claimed = Promise.resolve();

  function claim(id: string): void {
    claimed = claimed
      .then(() => claimProfiles(folders.profiles, id))
      .then(() => claimCookies(folders.browserCookies, id));
  }

  const operations: Service['operations'] = {
    'account-changed'(id) {
      // The page reports its account after every load, so it may be the same.
      if (id === account) return;
      const former = account;
      account = id;
      if (id !== null) claim(id);
      onChanged(former);
    },
  };
  return {
    operations,
    id: () => account,
    /** Returns the profile for a browser that is about to start. */
    async openProfile(name: 'automation' | 'preview') {
      await claimed;
      const profile = {
        folder: join(profilesOf(folders.profiles, account), name),
        /** The file with the cookies that the user saved for the agents. */
        savedCookies: cookiesOf(folders.browserCookies, account),
      };
      // While nobody is signed in, the last user may have been somebody else, so the profile starts
      // empty.
      if (account === null) await rm(profile.folder, { recursive: true, force: true });
      return profile;
    },
  };
}
