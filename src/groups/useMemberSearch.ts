import { useRef, useState } from 'react';
import { tMobile } from '@/i18n/i18n';
import type { ImGroupMember } from '@/im/types';
import { searchGroupMembersByKeyword } from '@/store/useGroupMembersStore';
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
  const latest = useRef(0);

  const find = async (query: string) => {
    latest.current += 1;
    const own = latest.current;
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
      if (own === latest.current) showToast(tMobile('uirMemberListLoadFailed'), 'error');
    }
    if (own === latest.current) setSearch({ query, hits, busy: false });
  };
  return { ...search, find };
}
