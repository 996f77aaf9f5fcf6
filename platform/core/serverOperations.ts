import type { ImRequests, RequestName } from '@platform/wire';
import type { Connection } from './connection';

/** Operations that the server does; what they change has arrived as events before the answer. */
export function serverOperations(request: Connection['request']) {
  const ask =
    <M extends RequestName>(name: M) =>
    (argument: ImRequests[M]['p']) =>
      request(name, argument);

  return {
    subscribeUsersStatus: ask('subscribeUsersStatus'),
    unsubscribeUsersStatus: ask('unsubscribeUsersStatus'),
    changeInputStates: ask('changeInputStates'),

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
