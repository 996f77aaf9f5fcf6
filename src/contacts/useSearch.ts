import { useRef, useState } from 'react';
import { createGenerationCounter } from '@/base/singleFlight';
import {
  type FriendHit,
  type GroupHit,
  type MessageHit,
  mergeFriendHits,
  searchFriendsHere,
  searchFriendsOnServer,
  searchGroupsSource,
  searchMessagesSource,
} from './searchSources';

export interface SearchResults {
  friends: FriendHit[];
  groups: GroupHit[];
  messages: MessageHit[];
  files: MessageHit[];
  /** the server could not be asked for friends */
  friendsFailed: boolean;
  anyFailed: boolean;
}

const NOT_SEARCHED = Promise.resolve({ items: [], failed: false });

/** What this device knows. */
async function searchHere(keyword: string, conversationID: string): Promise<SearchResults> {
  const [friends, groups, messages, files] = await Promise.all([
    conversationID ? NOT_SEARCHED : searchFriendsHere(keyword),
    conversationID ? NOT_SEARCHED : searchGroupsSource(keyword),
    searchMessagesSource(keyword, 'messages', conversationID),
    searchMessagesSource(keyword, 'files', conversationID),
  ]);
  return {
    friends: friends.items,
    groups: groups.items,
    messages: messages.items,
    files: files.items,
    friendsFailed: false,
    anyFailed: [friends, groups, messages, files].some(({ failed }) => failed),
  };
}

const hasHits = ({ friends, groups, messages, files }: SearchResults) =>
  friends.length + groups.length + messages.length + files.length > 0;

/** Searches everywhere, or in one chat. Only the answer to the latest keyword counts. */
export function useSearch(conversationID: string) {
  const [generations] = useState(createGenerationCounter);
  const [keyword, setKeyword] = useState('');
  const [busy, setBusy] = useState(false);
  const [results, setResults] = useState<SearchResults>();
  const latestKeyword = useRef('');

  const search = async (text: string) => {
    const wanted = text.trim();
    const generation = generations.bump();
    latestKeyword.current = wanted;
    setBusy(wanted !== '');
    if (!wanted) {
      setKeyword('');
      setResults(undefined);
      return;
    }
    const show = (found: SearchResults) => {
      setKeyword(wanted);
      setResults(found);
    };
    const asking = conversationID ? NOT_SEARCHED : searchFriendsOnServer(wanted);
    const here = await searchHere(wanted, conversationID);
    if (!generations.isCurrent(generation)) return;
    // A slow network holds back nobody who is found without it.
    if (hasHits(here)) show(here);
    const { items, failed } = await asking;
    if (!generations.isCurrent(generation)) return;
    show({
      ...here,
      friends: mergeFriendHits(here.friends, items),
      friendsFailed: failed,
      anyFailed: here.anyFailed || failed,
    });
    setBusy(false);
  };

  /** Asks for the friends alone; gives whether the server answered. */
  const retryFriends = async (): Promise<boolean> => {
    const generation = generations.current();
    const { items, failed } = await searchFriendsOnServer(latestKeyword.current);
    if (!failed && generations.isCurrent(generation)) {
      setResults(
        (shown) => shown && { ...shown, friends: mergeFriendHits(shown.friends, items), friendsFailed: false },
      );
    }
    return !failed;
  };

  return { keyword, busy, results, search, retry: () => search(latestKeyword.current), retryFriends };
}
