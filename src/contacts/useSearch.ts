/*
 * Looks a keyword up among friends, groups, messages and files and merges the answers into one
 * result that fills up as they come in. Each search raises a generation number, and whatever
 * returns later compares its own number before it writes, so an overtaken search, retry or
 * follow-up changes nothing. Once a search is done, a timer repeats the message and file lookups
 * while the page is visible and there is news or something is lacking. Deleted messages stay in
 * the state and are filtered out on each render.
 */
import { useEffect, useRef, useState } from 'react';
import { createGenerationCounter } from '@/base/singleFlight';
import { useLatest } from '@/base/useLatest';
import { isDeletedMessage } from '@/messages/messageOrder';
import { useMessageStore } from '@/messages/useMessageStore';
import { usePageVisible } from '@/mobile/shell/frame/pageContext';
import { useConversationStore } from '@/store/useConversationStore';
import {
  type Found,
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
  /** older messages are still on their way to this device */
  isLacking: boolean;
}

const NOTHING: SearchResults = {
  friends: [],
  groups: [],
  messages: [],
  files: [],
  friendsFailed: false,
  anyFailed: false,
  isLacking: false,
};

/** How soon what has arrived since is listed. */
const FOLLOW_MS = 2000;

const hasHits = ({ friends, groups, messages, files }: SearchResults) =>
  friends.length + groups.length + messages.length + files.length > 0;

const withoutDeleted = (hits: MessageHit[]) => hits.filter(({ message }) => !isDeletedMessage(message.clientMsgID));

/** Searches everywhere, or in one chat. Only the answer to the latest keyword counts. */
export function useSearch(conversationID: string) {
  const [generations] = useState(createGenerationCounter);
  const [keyword, setKeyword] = useState('');
  const [busy, setBusy] = useState(false);
  const [results, setResults] = useState<SearchResults>();
  const latestKeyword = useRef('');
  // draws the page anew when a message is deleted
  useMessageStore(({ lastDeletedID }) => lastDeletedID);

  const search = async (text: string) => {
    const wanted = text.trim();
    // Raised for an empty text as well, so that emptying the field cuts off a search that is still
    // running.
    const generation = generations.bump();
    latestKeyword.current = wanted;
    setBusy(wanted !== '');
    if (!wanted) {
      setKeyword('');
      setResults(undefined);
      return;
    }
    // Gathers the answers of this search alone. The state keeps the previous results until there
    // is something to show in their place.
    let found = NOTHING;
    /** Some sources take longer than others: whoever is found does not wait for them. */
    const add = async <T>(source: Promise<Found<T>>, fieldsOf: (found: Found<T>) => Partial<SearchResults>) => {
      const answer = await source;
      if (!generations.isCurrent(generation)) return;
      found = {
        ...found,
        ...fieldsOf(answer),
        anyFailed: found.anyFailed || answer.failed,
        isLacking: found.isLacking || answer.isLacking === true,
      };
      // An answer without hits is not shown yet, as the page would seem to have found nothing
      // while other sources are still out. The show at the end covers the case that all of them
      // come back empty.
      if (hasHits(found)) show();
    };
    const show = () => {
      // Set together with the results, so the keyword given out is the one they were found with,
      // not the one being looked for.
      setKeyword(wanted);
      setResults(found);
    };
    // Functions instead of promises, so that a search within one chat starts none of them. Both
    // friend sources pass the friends from the device to the merge first, whichever of the two
    // answers sooner.
    const everywhere = [
      () => add(searchFriendsHere(wanted), ({ items }) => ({ friends: mergeFriendHits(items, found.friends) })),
      () =>
        add(searchFriendsOnServer(wanted), ({ items, failed }) => ({
          friends: mergeFriendHits(found.friends, items),
          friendsFailed: failed,
        })),
      () => add(searchGroupsSource(wanted), ({ items }) => ({ groups: items })),
    ];
    await Promise.all([
      ...(conversationID ? [] : everywhere.map((ask) => ask())),
      add(searchMessagesSource(wanted, 'messages', conversationID), ({ items }) => ({ messages: items })),
      add(searchMessagesSource(wanted, 'files', conversationID), ({ items }) => ({ files: items })),
    ]);
    if (!generations.isCurrent(generation)) return;
    show();
    setBusy(false);
  };

  /** Asks for the friends alone; gives whether the server answered. */
  const retryFriends = async (): Promise<boolean> => {
    const generation = generations.current();
    const { items, failed } = await searchFriendsOnServer(latestKeyword.current);
    // A failed retry leaves the list and its failure mark as they are.
    if (!failed && generations.isCurrent(generation)) {
      setResults(
        (shown) => shown && { ...shown, friends: mergeFriendHits(shown.friends, items), friendsFailed: false },
      );
    }
    return !failed;
  };

  /** Finds what the device has got since, beside what is shown. */
  const follow = async () => {
    // Lowered before asking: a change that arrives during the lookup raises it again and brings
    // another round, whereas lowering it afterwards would lose that change.
    setHasNews(false);
    const generation = generations.current();
    const [messages, files] = await Promise.all([
      searchMessagesSource(latestKeyword.current, 'messages', conversationID),
      searchMessagesSource(latestKeyword.current, 'files', conversationID),
    ]);
    // Messages and files are replaced together or not at all; if either lookup fails, the shown
    // lists stay.
    if (messages.failed || files.failed || !generations.isCurrent(generation)) return;
    const isLacking = messages.isLacking === true || files.isLacking === true;
    setResults((before) => before && { ...before, messages: messages.items, files: files.items, isLacking });
  };
  const [hasNews, setHasNews] = useState(false);
  useEffect(
    () =>
      useConversationStore.subscribe(({ conversationList }, before) => {
        if (conversationList !== before.conversationList) setHasNews(true);
      }),
    [],
  );
  const isVisible = usePageVisible();
  // With nothing lacking, a single change in the conversations starts the timer, and the first
  // round lowers hasNews and stops it again.
  const mustFollow = isVisible && !busy && results !== undefined && (hasNews || results.isLacking);
  const latestFollow = useLatest(follow);
  useEffect(() => {
    if (!mustFollow) return;
    // Each tick takes follow from the ref, so the timer calls the one from the latest render and
    // need not restart whenever the page renders.
    const timer = setInterval(() => void latestFollow.current(), FOLLOW_MS);
    return () => clearInterval(timer);
  }, [mustFollow]);

  const shown = results && {
    ...results,
    messages: withoutDeleted(results.messages),
    files: withoutDeleted(results.files),
  };
  return { keyword, busy, results: shown, search, retry: () => search(latestKeyword.current), retryFriends };
}
