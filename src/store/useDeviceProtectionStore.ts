import { create } from 'zustand';

interface DeviceProtectionFacts {
  /** until then this device counts as new, and some actions wait */
  protectionUntil?: number;
  freshHours?: number;
  protectionKnown: boolean;
}

interface DeviceProtectionState extends DeviceProtectionFacts {
  /** text key that the sign-in screen shows once */
  loginNotice: string | null;
  setProtection(until: number | undefined, hours: number | undefined): void;
  clearProtection(): void;
  setLoginNotice(notice: string | null): void;
  takeLoginNotice(): string | null;
}

const positive = (value: number | undefined) =>
  value !== undefined && Number.isFinite(value) && value > 0 ? value : undefined;

export const useDeviceProtectionStore = create<DeviceProtectionState>()((set, get) => ({
  protectionKnown: false,
  loginNotice: null,
  setProtection: (until, hours) =>
    set({ protectionUntil: positive(until), freshHours: positive(hours), protectionKnown: true }),
  clearProtection: () => set({ protectionUntil: undefined, freshHours: undefined, protectionKnown: false }),
  setLoginNotice: (loginNotice) => set({ loginNotice }),
  takeLoginNotice: () => {
    const { loginNotice } = get();
    if (loginNotice) set({ loginNotice: null });
    return loginNotice;
  },
}));
