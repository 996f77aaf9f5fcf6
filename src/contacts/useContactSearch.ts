/*
 * Runs one search at a time for either people or groups and keeps what it found for the page to
 * show. A search trims its text, notes it in a ref as the wanted keyword, asks the source for its
 * kind and writes the answer to the state only if the ref still holds that keyword. The ref is
 * thus the cancel switch: a newer search overwrites it and clear empties it, so late answers and
 * late errors leave the page alone.
 */
import { useRef, useState } from 'react';
import { readErrCode } from '@/api/errorText';
import { SERVER_ERROR_TEXT_KEYS } from '@/api/serverErrorKeys';
import { type FoundUser, searchUsersFull } from '@/api/userApi';
import { t, tMobile } from '@/i18n/i18n';
import { IMSDK } from '@/im/imsdk';
import { GROUP_STATUS, type ImGroup } from '@/im/types';
import { showToast } from '@/ui/feedback';

const NOT_FOUND = 1004;

interface Found {
  users: FoundUser[];
  groups: ImGroup[];
}

const NOTHING: Found = { users: [], groups: [] };

async function lookUp(kind: 'user' | 'group', keyword: string): Promise<Found> {
  try {
    if (kind === 'user') return { users: (await searchUsersFull(keyword)).data?.users ?? [], groups: [] };
    const { data } = await IMSDK.getSpecifiedGroupsInfo([keyword]);
    return { users: [], groups: (data ?? []).filter((group) => group && group.status !== GROUP_STATUS.dismissed) };
  } catch (error) {
    // That nobody matches is an ordinary outcome and becomes an empty result; other errors go on
    // to search, which tells of them in a toast.
    if (readErrCode(error) === NOT_FOUND) return NOTHING;
    throw error;
  }
}

function searchErrorText(error: unknown): string {
  const key = SERVER_ERROR_TEXT_KEYS[readErrCode(error) ?? 0];
  return key ? t(key) : tMobile('networkNotStable');
}

interface ContactSearch extends Found {
  status: 'idle' | 'ok' | 'empty';
  busy: boolean;
  /** what the results were found with */
  keyword: string;
  search: (text: string) => Promise<void>;
  clear: () => void;
}

/** Finds people by their user name or ID, and groups by their ID. Only the last search counts. */
export function useContactSearch(kind: 'user' | 'group'): ContactSearch {
  const [result, setResult] = useState({ ...NOTHING, status: 'idle' as ContactSearch['status'], keyword: '' });
  const [busy, setBusy] = useState(false);
  /** what is being looked for; '' = nothing, or nobody waits for it any more */
  const wanted = useRef('');

  const search = async (text: string) => {
    const keyword = text.trim();
    // A second tap with the same text sends nothing while the first request runs. Once that has
    // ended the ref is empty again, so the keyword can be repeated.
    if (!keyword || keyword === wanted.current) return;
    wanted.current = keyword;
    const isWanted = () => wanted.current === keyword;
    setBusy(true);
    try {
      const found = await lookUp(kind, keyword);
      if (!isWanted()) return;
      const isEmpty = found.users.length + found.groups.length === 0;
      setResult({ ...found, status: isEmpty ? 'empty' : 'ok', keyword });
    } catch (error) {
      console.warn('[contacts] search failed', error);
      if (!isWanted()) return;
      // Earlier hits survive a failure, but a shown "empty" does not.
      setResult((shown) => (shown.status === 'empty' ? { ...shown, status: 'idle' } : shown));
      showToast(searchErrorText(error), 'error');
    } finally {
      // An overtaken search must not reset these: both belong to the newer one by now.
      if (isWanted()) {
        wanted.current = '';
        setBusy(false);
      }
    }
  };
  const clear = () => {
    wanted.current = '';
    setBusy(false);
    setResult({ ...NOTHING, status: 'idle', keyword: '' });
  };
  return { ...result, busy, search, clear };
}
