/**
 * Answers false for any message, so none counts as a call signal.
 */
export const isCallSignalMessage = () => false;
