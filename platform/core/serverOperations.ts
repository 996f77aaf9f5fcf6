import type { ImRequests, RequestName } from '@platform/wire';
import type { Connection } from './connection';

/** Operations that the server does; what they change has arrived as events before the answer. */
export function serverOperations(request: Connection['request']) {
  const tell =
    <M extends RequestName>(name: M) =>
    (argument: ImRequests[M]['p']) =>
      request(name, argument);
  /** What a person did: it neither happens twice nor counts as failed because an answer got lost. */
  const ask =
    <M extends RequestName>(name: M) =>
    (argument: ImRequests[M]['p']) =>
      request(name, argument, { isRepeated: true });

  return {
    subscribeUsersStatus: tell('subscribeUsersStatus'),
    unsubscribeUsersStatus: tell('unsubscribeUsersStatus'),
    changeInputStates: tell('changeInputStates'),

    addFriend: ask('addFriend'),
    acceptFriendApplication: ask('acceptFriendApplication'),
    refuseFriendApplication: ask('refuseFriendApplication'),
    deleteFriend: ask('deleteFriend'),
    updateFriends: ask('updateFriends'),
    addBlack: ask('addBlack'),
    removeBlack: ask('removeBlack'),

    createGroup: ask('createGroup'),
    joinGroup: ask('joinGroup'),
    inviteUserToGroup: ask('inviteUserToGroup'),
    kickGroupMember: ask('kickGroupMember'),
    quitGroup: ask('quitGroup'),
    dismissGroup: ask('dismissGroup'),
    transferGroupOwner: ask('transferGroupOwner'),
    setGroupInfo: ask('setGroupInfo'),
    changeGroupMute: ask('changeGroupMute'),
    changeGroupMemberMute: ask('changeGroupMemberMute'),
    setGroupMemberInfo: ask('setGroupMemberInfo'),
    acceptGroupApplication: ask('acceptGroupApplication'),
    refuseGroupApplication: ask('refuseGroupApplication'),
  };
}
