import { updateUserProfile } from '@/api/userApi';
import { useLightStatusStore } from '@/store/useLightStatusStore';
import { useUserStore } from '@/store/useUserStore';

/** Saves what the user says that they are doing; 0 takes it away. Fails with the error of the request. */
export async function saveOwnStatus({ status, statusExpireAt }: { status: number; statusExpireAt: number }) {
  const own = { status, statusExpireAt: status === 0 ? 0 : statusExpireAt };
  await updateUserProfile(own);
  const { selfInfo, updateSelfInfo } = useUserStore.getState();
  updateSelfInfo(own);
  useLightStatusStore.getState().setStatus(selfInfo.userID, own.status, own.statusExpireAt);
}
