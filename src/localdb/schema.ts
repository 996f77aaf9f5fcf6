import { WORD_TABLES } from './messageWords';

/** Requests to join: the user's own, and those that they may answer. */
const GROUP_REQUEST_COLUMNS = `group_id varchar(64), group_name text, notification varchar(255), introduction varchar(255),
     face_url varchar(255), create_time integer, status integer, creator_user_id varchar(64),
     group_type integer, owner_user_id varchar(64), member_count integer, user_id varchar(64),
     nickname varchar(255), user_face_url varchar(255), gender integer, handle_result integer,
     req_msg varchar(255), handle_msg varchar(255), req_time integer, handle_user_id varchar(64),
     handle_time integer, ex varchar(1024), attached_info varchar(1024), join_source integer,
     inviter_user_id text`;

/** The tables that every database has, in the order of their making. */
const TABLES: [name: string, columns: string, primaryKey: string][] = [
  [
    'local_uploads',
    `part_hash text, upload_id varchar(1000), upload_info varchar(2000), expire_time integer,
     create_time integer`,
    'part_hash',
  ],
  [
    'local_stranger',
    `user_id varchar(64), name varchar(255), face_url varchar(255), create_time integer,
     app_manger_level integer, ex varchar(1024), attached_info varchar(1024), global_recv_msg_opt integer`,
    'user_id',
  ],
  [
    'local_conversations',
    `conversation_id char(128), conversation_type integer, user_id char(64), group_id char(128),
     show_name varchar(255), face_url varchar(255), recv_msg_opt integer, unread_count integer,
     group_at_type integer, latest_msg varchar(1000), latest_msg_send_time integer, draft_text text,
     draft_text_time integer, is_pinned numeric, burn_duration integer, is_private_chat numeric,
     is_not_in_group numeric, update_unread_count_time integer, attached_info varchar(1024), ex varchar(1024),
     max_seq integer, min_seq integer, has_read_seq integer, msg_destruct_time integer DEFAULT 604800,
     is_msg_destruct numeric DEFAULT false`,
    'conversation_id',
  ],
  [
    'local_users',
    `user_id varchar(64), name varchar(255), face_url varchar(255), create_time integer,
     app_manger_level integer, ex varchar(1024), attached_info varchar(1024), global_recv_msg_opt integer,
     add_friend_permission integer`,
    'user_id',
  ],
  [
    'local_blacks',
    `owner_user_id varchar(64), block_user_id varchar(64), nickname varchar(255), face_url varchar(255),
     gender INTEGER, create_time INTEGER, add_source INTEGER, operator_user_id varchar(64), ex varchar(1024),
     attached_info varchar(1024)`,
    'owner_user_id, block_user_id',
  ],
  [
    'local_friends',
    `owner_user_id varchar(64), friend_user_id varchar(64), remark varchar(255), create_time INTEGER,
     add_source INTEGER, operator_user_id varchar(64), name varchar(255), face_url varchar(255),
     ex varchar(1024), attached_info varchar(1024), is_pinned numeric`,
    'owner_user_id, friend_user_id',
  ],
  [
    'local_groups',
    `group_id varchar(64), name TEXT, notification varchar(255), introduction varchar(255),
     face_url varchar(255), create_time INTEGER, status INTEGER, creator_user_id varchar(64),
     group_type INTEGER, owner_user_id varchar(64), member_count INTEGER, ex varchar(1024),
     attached_info varchar(1024), need_verification INTEGER, look_member_info INTEGER,
     apply_member_friend INTEGER, notification_update_time INTEGER, notification_user_id TEXT,
     display_is_read numeric`,
    'group_id',
  ],
  ['local_group_requests', GROUP_REQUEST_COLUMNS, 'group_id, user_id'],
  [
    'local_group_members',
    `group_id varchar(64), user_id varchar(64), nickname varchar(255), user_group_face_url varchar(255),
     role_level integer, join_time integer, join_source integer, inviter_user_id text,
     mute_end_time integer DEFAULT 0, operator_user_id varchar(64), ex varchar(1024),
     attached_info varchar(1024)`,
    'group_id, user_id',
  ],
  ['local_admin_group_requests', GROUP_REQUEST_COLUMNS, 'group_id, user_id'],
  [
    'local_friend_requests',
    `from_user_id varchar(64), from_nickname varchar(255), from_face_url varchar(255), to_user_id varchar(64),
     to_nickname varchar(255), to_face_url varchar(255), handle_result INTEGER, req_msg varchar(255),
     create_time INTEGER, handler_user_id varchar(64), handle_msg varchar(255), handle_time INTEGER,
     ex varchar(1024), attached_info varchar(1024)`,
    'from_user_id, to_user_id',
  ],
  [
    'local_super_groups',
    `group_id varchar(64), name text, notification varchar(255), introduction varchar(255),
     face_url varchar(255), create_time integer, status integer, creator_user_id varchar(64),
     group_type integer, owner_user_id varchar(64), member_count integer, ex varchar(1024),
     attached_info varchar(1024), need_verification integer, look_member_info integer,
     apply_member_friend integer, notification_update_time integer, notification_user_id text`,
    'group_id',
  ],
  [
    'temp_cache_local_chat_logs',
    `client_msg_id char(64), server_msg_id char(64), send_id char(64), recv_id char(64),
     sender_platform_id integer, sender_nick_name varchar(255), sender_face_url varchar(255),
     session_type integer, msg_from integer, content_type integer, content varchar(1000), is_read numeric,
     status integer, seq integer DEFAULT 0, send_time integer, create_time integer,
     attached_info varchar(1024), ex varchar(1024)`,
    'client_msg_id',
  ],
  ['local_notification_seqs', `conversation_id char(128), seq integer`, 'conversation_id'],
  [
    'local_sending_messages',
    `conversation_id varchar(128), client_msg_id varchar(64), ex varchar(1024)`,
    'conversation_id, client_msg_id',
  ],
  [
    'local_conversation_unread_messages',
    `conversation_id char(128), client_msg_id char(64), send_time integer, ex varchar(1024)`,
    'conversation_id, client_msg_id',
  ],
  ['local_app_sdk_version', `version varchar(255), installed numeric`, 'version'],
  [
    'local_sync_version',
    `table_name varchar(255), entity_id varchar(255), version_id text, version integer, create_time integer,
     id_list text`,
    'table_name, entity_id',
  ],
];

export const CREATE_TABLES = TABLES.map(
  ([name, columns, primaryKey]) => `CREATE TABLE IF NOT EXISTS ${name} (${columns}, PRIMARY KEY (${primaryKey}))`,
);

/** What files of earlier versions lack; adding a column that is there fails, which is fine. */
export const MIGRATIONS = [
  // words in which "ß" was no "ss" yet
  'DROP TABLE IF EXISTS local_message_words',
  'DROP TABLE IF EXISTS local_noted_chats',
  ...WORD_TABLES,
  `CREATE TABLE IF NOT EXISTS local_complete_histories
   (conversation_id text, first_seq integer, last_seq integer, PRIMARY KEY (conversation_id))`,
  'ALTER TABLE local_friends ADD COLUMN is_pinned numeric',
  'ALTER TABLE local_groups ADD COLUMN display_is_read numeric',
  'ALTER TABLE local_app_sdk_version ADD COLUMN installed numeric',
  'ALTER TABLE local_users ADD COLUMN add_friend_permission numeric',
];
