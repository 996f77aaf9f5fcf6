import { useEffect } from 'react';
import { VrelDevice } from '@/base/plugins';
import { isAndroidShell } from '@/base/runtime';
import { usePageContext } from '@/mobile/shell/frame/pageContext';

let holders = 0;

async function setSecure(value: boolean) {
  if (!isAndroidShell) return;
  try {
    await VrelDevice.setSecure({ value });
  } catch (error) {
    console.warn('[secure-screen] setSecure failed', value, error);
  }
}

// an earlier run may have ended with it on
void setSecure(false);

/** No screenshots in the phone shell while a PIN can be seen. */
export function useSecureScreen(): void {
  const { active } = usePageContext();
  useEffect(() => {
    if (!active) return;
    holders += 1;
    if (holders === 1) void setSecure(true);
    return () => {
      holders -= 1;
      if (holders === 0) void setSecure(false);
    };
  }, [active]);
}
