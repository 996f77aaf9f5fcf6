import { create } from 'zustand';

interface DeviceProtectionFacts {
  /** until then this device counts as new, and some actions wait */
  protectionUntil?: number;
  freshHours?: number;
  protectionKnown: boolean;
}

interface DeviceProtectionState extends DeviceProtectionFacts {
  setProtection(until: number | undefined, hours: number | undefined): void;
  clearProtection(): void;
}

const positive = (value: number | undefined) =>
  value !== undefined && Number.isFinite(value) && value > 0 ? value : undefined;

export const useDeviceProtectionStore = create<DeviceProtectionState>()((set) => ({
  protectionKnown: false,
  setProtection: (until, hours) =>
    set({ protectionUntil: positive(until), freshHours: positive(hours), protectionKnown: true }),
  clearProtection: () => set({ protectionUntil: undefined, freshHours: undefined, protectionKnown: false }),
}));
