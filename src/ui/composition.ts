/** What an input method is doing in a text control. */
interface CompositionState {
  composing: boolean;
  /** a text to put into the control once the composition has ended */
  held: string | null;
  /** when the last composition ended */
  endedAt: number;
}

export type CompositionEvent =
  { type: 'start' } | { type: 'end'; at: number } | { type: 'write'; value: string } | { type: 'reset' };

export const createCompositionState = (): CompositionState => ({
  composing: false,
  held: null,
  endedAt: Number.NEGATIVE_INFINITY,
});

/** `write` is the text to put into the control now, if any: nothing is written while a composition runs. */
export function reduceComposition(
  state: CompositionState,
  event: CompositionEvent,
): { state: CompositionState; write: string | null } {
  switch (event.type) {
    case 'start':
      return { state: { ...state, composing: true }, write: null };
    case 'end':
      return { state: { composing: false, held: null, endedAt: event.at }, write: state.held };
    case 'write':
      return state.composing ? { state: { ...state, held: event.value }, write: null } : { state, write: event.value };
    case 'reset':
      return { state: createCompositionState(), write: null };
  }
}

/** Some browsers end the composition first and report the Enter that confirmed it right after. */
const CONFIRMING_ENTER_MS = 50;

interface KeyFacts {
  key: string;
  shiftKey: boolean;
  isComposing: boolean;
  keyCode: number;
}

/** An Enter that belongs to no composition still running. Phones end one and send this when "Search" is tapped. */
export const isPlainEnter = (key: KeyFacts, state?: CompositionState): boolean =>
  key.key === 'Enter' && !key.shiftKey && !key.isComposing && key.keyCode !== 229 && !state?.composing;

/** For what cannot be taken back: an Enter right after a composition only confirmed it. */
export const enterSubmits = (key: KeyFacts, state: CompositionState, now: number): boolean =>
  isPlainEnter(key, state) && now - state.endedAt > CONFIRMING_ENTER_MS;
