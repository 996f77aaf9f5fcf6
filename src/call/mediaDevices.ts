/** What the browser knows of a permission without asking anybody. */
export async function permissionState(name: 'microphone' | 'camera'): Promise<PermissionState | 'unknown'> {
  try {
    return (await navigator.permissions.query({ name })).state;
  } catch {
    return 'unknown';
  }
}

/** The person, or the browser for the person, has refused a device. */
export const isDenial = (error: unknown): boolean =>
  error instanceof Error && (error.name === 'NotAllowedError' || error.name === 'PermissionDeniedError');

/** Lets go of microphone and camera. */
export function stopStream(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
