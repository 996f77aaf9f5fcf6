import { useEffect, useState } from 'react';
import { createGenerationCounter } from '@/base/singleFlight';
import { tMobile } from '@/i18n/i18n';
import type { ImGroupMember } from '@/im/types';
import { searchGroupMembersByKeyword, useGroupMembersStore } from '@/store/useGroupMembersStore';
import { showToast } from '@/ui/feedback';

interface MemberSearch {
  query: string;
  /** what was found last, also while the next query is looked for */
  hits: ImGroupMember[];
  busy: boolean;
}

const NO_SEARCH: MemberSearch = { query: '', hits: [], busy: false };

/** Finds members of a group; only the answer to the latest query counts. */
export function useMemberSearch(groupID: string) {
  const [search, setSearch] = useState(NO_SEARCH);
  const [searches] = useState(createGenerationCounter);

  const find = async (query: string) => {
    const own = searches.bump();
    if (!query) {
      setSearch(NO_SEARCH);
      return;
    }
    setSearch(({ hits }) => ({ query, hits, busy: true }));
    let hits: ImGroupMember[] = [];
    try {
      hits = await searchGroupMembersByKeyword(groupID, query);
    } catch (error) {
      console.warn('[groups] searching members failed', error);
      if (searches.isCurrent(own)) showToast(tMobile('uirMemberListLoadFailed'), 'error');
    }
    if (searches.isCurrent(own)) setSearch({ query, hits, busy: false });
  };

  /** Whoever was found may have been removed since. A failure leaves what is shown. */
  const renew = async () => {
    const { query } = search;
    const own = searches.bump();
    const hits = await searchGroupMembersByKeyword(groupID, query).catch(() => undefined);
    if (searches.isCurrent(own)) setSearch((before) => ({ query, hits: hits ?? before.hits, busy: false }));
  };
  /** another record whenever somebody has come or gone */
  const members = useGroupMembersStore((state) => state.byGroup[groupID]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another query is looked for at once
  useEffect(() => {
    if (search.query) void renew();
  }, [members]);
  return { ...search, find };
}
