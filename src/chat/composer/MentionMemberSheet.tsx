/*
 * Opens a sheet with the members of a group and gives the chosen one back as a promise. Members
 * are loaded page by page until there are no more, and the list is filtered on the client by the
 * typed words, so results can grow while pages arrive. Owners and admins also get an entry for
 * everyone, which passes through the same search and the same pick. A choice resolves the promise
 * and closes the sheet; closing without one resolves it with undefined.
 */
import { AtSign, SearchX, UsersRound } from 'lucide-react';
import { useCallback, useEffect, useMemo, useReducer, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { listStatusOf } from '@/contacts/ApplicationRow';
import { EVERYONE_ID } from '@/conversations/calledMembers';
import type { Mention } from '@/conversations/draftContext';
import { containsWords } from '@/format/searchFold';
import { MemberRow } from '@/groups/MemberRow';
import { type MemberView, useMemberViews } from '@/groups/memberViews';
import { RowList } from '@/groups/RowList';
import { MOBILE_NS, tMobile } from '@/i18n/i18n';
import { hasScreenKeyboard } from '@/mobile/shell/frame/keyboardStores';
import { useGroupMembers } from '@/store/groupViews';
import { useSelfGroupRole } from '@/store/selfGroupRole';
import { useSelfUserID } from '@/store/useUserStore';
import { AsyncView } from '@/ui/AsyncView';
import { Avatar } from '@/ui/Avatar';
import { showOverlay } from '@/ui/feedback';
import { ListRow } from '@/ui/ListRow';
import { SearchField } from '@/ui/SearchField';
import { SkeletonList } from '@/ui/Skeleton';
import './mentionMemberSheet.css';

/** Everybody in the group, page after page: what is typed is looked for among all of them. */
function useAllMembers(groupID: string) {
  const { phase, items, hasMore, loadMore, reload } = useGroupMembers(groupID);
  // Raised after each finished page, to run the effect again even when hasMore and loadMore are
  // unchanged. After a failed page it isn't raised, so loading pauses there and the members so far
  // stay.
  const [pageCount, countPage] = useReducer((count: number) => count + 1, 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every page asks for the next one, but only once it is done
  useEffect(() => {
    if (hasMore) loadMore().then(countPage, () => {}); // those who are there can be called
  }, [hasMore, pageCount, loadMore]);
  return { phase, items, reload };
}

/** The member is found by the name shown here, by the one in the group and by the ID. */
const matches = (keyword: string, ...texts: string[]) => texts.some((text) => containsWords(text, keyword));

interface MentionMemberSheetProps {
  groupID: string;
  onPick: (mention: Mention) => void;
}

function MentionMemberSheet({ groupID, onPick }: MentionMemberSheetProps) {
  const { t } = useTranslation(MOBILE_NS);
  const role = useSelfGroupRole(groupID);
  const selfID = useSelfUserID();
  const [keyword, setKeyword] = useState('');
  const { phase, items, reload } = useAllMembers(groupID);
  const views = useMemberViews(items);
  // Nicknames are looked up by ID, as the views carry the name to show, which can differ from the
  // one in the group.
  const nicknames = useMemo(() => new Map(items.map(({ userID, nickname }) => [userID, nickname])), [items]);

  const everyone = t('everyone');
  // The entry has to match the keyword like a member does, so it goes away once something else is
  // typed.
  const mayCallEveryone = (role === 'owner' || role === 'admin') && matches(keyword, everyone);
  const members = useMemo(() => {
    // Someone who has left the group is offered nobody, even if members are still loaded.
    if (role === 'left') return [];
    // The user's own entry is left out. For the others one matching text is enough: a member shown
    // as "Mum" with the nickname "Anna" is found by either word.
    const others = views.filter(({ id, name }) => id !== selfID && matches(keyword, name, nicknames.get(id) ?? '', id));
    // Shaped like a member so that it fits in the same list. Its row and its pick use just the id
    // and the name; the other fields are fillers.
    const all = { id: EVERYONE_ID, name: everyone, faceURL: '', deleted: false, roleLevel: 0, isOwner: false };
    return mayCallEveryone ? [all, ...others] : others;
  }, [views, nicknames, keyword, selfID, role, mayCallEveryone, everyone]);

  // An empty nickname falls back to the shown name too, which is why it uses || and not ??.
  const pick = useCallback(
    // What is written to the group is the name that the group knows, never the one that the user gave a friend.
    ({ id, name }: MemberView) => onPick({ userID: id, name: nicknames.get(id) || name }),
    [nicknames, onPick],
  );
  const renderMember = useCallback(
    (member: MemberView) => {
      const { id, name } = member;
      // Everyone is no real member, so that entry gets a plain row with an icon instead of a
      // member row.
      if (id !== EVERYONE_ID) return <MemberRow member={member} onOpen={pick} />;
      const icon = <Avatar id={id} name={name} icon={<AtSign className="vq-icon" />} size="md" />;
      return <ListRow leading={icon} title={name} onClick={() => pick(member)} />;
    },
    [pick],
  );
  // Submitting the search picks the top entry, which is everyone when that entry is shown. With no
  // match it does nothing.
  const [first] = members;
  // One match is enough to show the list, even while further pages load. With none, the loading
  // phase decides between skeleton, empty and error, and the empty text depends on whether
  // something was typed.
  return (
    <div className="vq-at" data-vq-role="at-member-sheet">
      <div className="vq-at__search">
        <SearchField
          placeholder={t('uirPickerSearchHintMembers')}
          debounceMs={0}
          onQuery={setKeyword}
          onSubmit={() => first && pick(first)}
        />
      </div>
      <div className="vq-at__list" data-vq-role="at-member-list">
        <AsyncView
          fill
          slot="at-members"
          status={members.length > 0 ? 'data' : listStatusOf(phase, 0)}
          skeleton={<SkeletonList variant="contact" />}
          empty={
            keyword
              ? { icon: <SearchX className="vq-icon" />, titleKey: 'uirSearchNoResultTitle' }
              : { icon: <UsersRound className="vq-icon" />, titleKey: 'uirAtMemberEmpty' }
          }
          errorTitleKey="uirMemberListLoadFailed"
          errorDescriptionKey=""
          onRetry={() => void reload().catch(() => {})}
        >
          <RowList items={members} query={keyword} renderItem={renderMember} ariaLabel={t('groupMember')} />
        </AsyncView>
      </div>
    </div>
  );
}

/** Lets the person choose whom to call; nothing when the sheet is closed without a choice. */
export function pickMentionMember(groupID: string): Promise<Mention | undefined> {
  return new Promise((resolve) => {
    // Resolves before closing, because onGone resolves with undefined and only the first call
    // counts. It may refer to sheet, which is declared below, since it runs on a tap, after the
    // sheet was assigned.
    const pick = (mention: Mention) => {
      resolve(mention);
      sheet.close();
    };
    const sheet = showOverlay({
      title: tMobile('uirPickerSearchHintMembers'),
      closeLabel: tMobile('uirClose'),
      initialFocus: hasScreenKeyboard() ? ':self' : 'input',
      content: <MentionMemberSheet groupID={groupID} onPick={pick} />,
      // After a choice this has no effect, as the promise is already settled. Without one it keeps
      // the caller from waiting forever.
      onGone: () => resolve(undefined),
    });
  });
}
