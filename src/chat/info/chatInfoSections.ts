/*
 * Decides which rows the information page of a chat shows, from one table that is read by kind of
 * chat and, in groups, by the user's role. visibleSections resolves the table for one viewer into
 * a plain list of sections and rows, keeping the table's order. The page's parts then question
 * that list through the two lookups at the end and need not know the rules. The row IDs are typed
 * from the table itself, so the table is the place where a row is added or removed.
 */
import type { ChatKind } from '@/messages/chatKind';

/** The user's place in the group whose page it is. */
type TableRole = 'member' | 'admin' | 'owner' | 'left';

/** "readonly": shown without its actions; "manager": for the operators of AI accounts */
type Cell = boolean | 'readonly' | 'manager';

/**
 * The three fields besides `group` are read by the kind of chat as key, so their names have to
 * match the values of ChatKind.
 */
interface TableRow<Id> {
  id: Id;
  single: Cell;
  group: Record<TableRole, Cell>;
  saved: Cell;
  official: Cell;
}

/**
 * Rows appear in the order in which they stand here.
 */
interface TableSection<Id> {
  id: 'object' | 'groupInfo' | 'content' | 'mine' | 'danger';
  rows: readonly TableRow<Id>[];
}

const NOBODY: Record<TableRole, Cell> = { member: false, admin: false, owner: false, left: false };
const EVERYBODY: Record<TableRole, Cell> = { member: true, admin: true, owner: true, left: true };
/**
 * In these spreads the later key wins: MEMBERS is everybody but "left", and MANAGERS also drops
 * "member", which leaves admin and owner.
 */
const MEMBERS: Record<TableRole, Cell> = { ...EVERYBODY, left: false };
const MANAGERS: Record<TableRole, Cell> = { ...MEMBERS, member: false };
const EVERY_CHAT = { single: true, group: EVERYBODY, saved: true, official: true } as const;

/**
 * The type parameter keeps the literal ID; a plain `string` here would widen ChatInfoRowID and let
 * misspelt IDs compile.
 */
const inGroups = <Id extends string>(id: Id, group: Record<TableRole, Cell>): TableRow<Id> => ({
  id,
  single: false,
  group,
  saved: false,
  official: false,
});

/** What the information page of a chat holds, by the kind of chat and the user's role in the group. */
export const CHAT_INFO_SECTIONS = [
  {
    id: 'object',
    rows: [
      { id: 'personCard', single: true, group: NOBODY, saved: false, official: false },
      inGroups('memberGrid', MEMBERS),
      inGroups('memberAdd', MEMBERS),
      inGroups('memberRemove', MANAGERS),
      inGroups('memberAll', MEMBERS),
      inGroups('inviteCard', MANAGERS),
    ],
  },
  {
    id: 'groupInfo',
    rows: [
      inGroups('groupProfile', { member: 'readonly', admin: true, owner: true, left: 'readonly' }),
      inGroups('groupId', EVERYBODY),
      inGroups('announcement', EVERYBODY),
      inGroups('myNick', MEMBERS),
      inGroups('groupPerm', MANAGERS),
      inGroups('pump', { ...NOBODY, owner: 'manager' }),
    ],
  },
  {
    id: 'content',
    rows: [
      { id: 'searchInChat', ...EVERY_CHAT },
      { id: 'media', ...EVERY_CHAT },
    ],
  },
  {
    id: 'mine',
    rows: [
      { id: 'mute', single: true, group: EVERYBODY, saved: false, official: true },
      { id: 'pinChat', single: true, group: EVERYBODY, saved: false, official: false },
      { id: 'block', single: true, group: NOBODY, saved: false, official: false },
    ],
  },
  {
    id: 'danger',
    rows: [
      { id: 'clear', ...EVERY_CHAT },
      { id: 'delete', ...EVERY_CHAT },
      inGroups('leave', { ...NOBODY, member: true, admin: true }),
      inGroups('disband', { ...NOBODY, owner: true }),
    ],
  },
] as const satisfies readonly TableSection<string>[];

/**
 * A union of the IDs in the table, so asking for a row that the table does not have is a compile
 * error.
 */
type ChatInfoRowID = (typeof CHAT_INFO_SECTIONS)[number]['rows'][number]['id'];

/**
 * The cell is already resolved here: hidden rows are gone, and what remains of the cell is whether
 * the row is read-only.
 */
export interface VisibleSection {
  id: TableSection<string>['id'];
  rows: { id: ChatInfoRowID; readonly: boolean }[];
}

interface Viewer {
  kind: ChatKind;
  /** counts in groups only */
  role: TableRole;
  /**
   * Consulted just for cells that say "manager"; it opens nothing else.
   */
  isOperator: boolean;
}

/** What one user sees of the table; sections without a row are left out. */
export function visibleSections(
  table: readonly TableSection<ChatInfoRowID>[],
  { kind, role, isOperator }: Viewer,
): VisibleSection[] {
  return table
    .map(({ id, rows }) => ({
      id,
      rows: rows.flatMap((row) => {
        // Only groups look at the role. A viewer of kind "single" with role "owner" gets the
        // `single` cell.
        const cell = kind === 'group' ? row.group[role] : row[kind];
        // "readonly" differs from false and therefore counts as visible. For `pump`, an owner's
        // cell is "manager", so the answer is isOperator; a member's cell is false and hides the
        // row even from an operator.
        const isVisible = cell === 'manager' ? isOperator : cell !== false;
        return isVisible ? [{ id: row.id, readonly: cell === 'readonly' }] : [];
      }),
    }))
    .filter(({ rows }) => rows.length > 0);
}

/**
 * Takes the first match across all sections, so an ID must stand only once in the table.
 */
const findRow = (sections: readonly VisibleSection[], id: ChatInfoRowID) =>
  sections.flatMap(({ rows }) => rows).find((row) => row.id === id);

export const hasVisibleRow = (sections: readonly VisibleSection[], id: ChatInfoRowID): boolean =>
  findRow(sections, id) !== undefined;

/**
 * False for a row that is not visible as well; hasVisibleRow tells the two cases apart.
 */
export const isReadonlyRow = (sections: readonly VisibleSection[], id: ChatInfoRowID): boolean =>
  findRow(sections, id)?.readonly === true;
