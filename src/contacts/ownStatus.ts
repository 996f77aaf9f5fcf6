import { saveOwnProfile } from '@/store/useUserStore';

/** Saves what the user says that they are doing; 0 takes it away. Fails with the error of the request. */
export const saveOwnStatus = ({ status, statusExpireAt }: { status: number; statusExpireAt: number }) =>
  saveOwnProfile({ status, statusExpireAt: status === 0 ? 0 : statusExpireAt });
