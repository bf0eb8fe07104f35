/*
 * Wraps a table of records so that callers only reach those stored with their account id as owner.
 * Changing and removing go through the inner find first, while lists are filtered by owner.
 */
import type { Records } from '#disk/records.ts';
import { Refused } from '../http/routes.ts';
import { say } from '../texts/index.ts';
import type { Account } from './accounts.ts';

/** A table of numbered records that only their owner can access. */
export function ownTable<Item extends { id: number }>(records: Records, name: string) {
  const table = records.table<Item & { owner: number }>(name);

  function find(caller: Account, id: string | number): Item & { owner: number } {
    const item = table.get(id);
    // An id that doesn't exist gets the same answer as someone else's, so ids reveal nothing.
    if (item?.owner !== caller.id) throw new Refused(404, say('Not found'));
    return item;
  }

  return {
    of: (caller: Account): Item[] => table.all().filter((item) => item.owner === caller.id),
    find: (caller: Account, id: string | number): Item => find(caller, id),
    add(caller: Account, item: Omit<Item, 'id'>): Item {
      const id = records.nextId(name);
      return table.put(id, { ...item, id, owner: caller.id } as Item & { owner: number });
    },
    change: (caller: Account, id: string | number, change: Partial<Item>): Item => {
      const item = find(caller, id);
      // The id and owner come last, so a change that contains them can't move the record or give
      // it away.
      return table.put(item.id, { ...item, ...change, id: item.id, owner: item.owner });
    },
    remove(caller: Account, id: string | number): object {
      table.remove(find(caller, id).id);
      return {};
    },
  };
}
