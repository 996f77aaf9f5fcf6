import { getImToken, getUserID } from '@/api/credentials';
import { useSessionPhaseStore } from '@/auth/useSessionPhaseStore';

const [auth] = Object.values(
  import.meta.glob<{ restoreSignInAtStart(): void }>('/src/auth/session.ts', { eager: true }),
);

/** Takes up the stored session; until the sign-in is there, stored credentials alone decide. */
export function restoreSignIn(): void {
  if (auth) auth.restoreSignInAtStart();
  else useSessionPhaseStore.setState({ phase: { kind: getImToken() && getUserID() ? 'ready' : 'signedOut' } });
}
