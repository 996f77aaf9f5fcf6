/*
 * Holds the rules for which call event may do what in which phase, as one table with a row for
 * each event and a column for each phase. `callTransition` looks up a single cell and turns it
 * into a result; it keeps no state and changes none, so applying the new phase is up to the
 * caller. A call starts from "idle" by `startCall` or `inviteReceived`, and no row leads out of
 * "ended".
 */
import type { CallEventType } from './callEvents';
import { CALL_PHASES, type CallPhase } from './callState';

/**
 * "rejected": a command that makes no sense now; "ignored": news that comes too early or too late;
 * "stay": is handled without a change of phase.
 */
type CallTransition = { kind: 'rejected' } | { kind: 'ignored' } | { kind: 'stay' } | { kind: 'go'; to: CallPhase };

/**
 * "stay" is kept apart from a phase name so that an event can be handled, such as `tick` in
 * "active", without counting as a move.
 */
type Cell = 'no' | '-' | 'stay' | CallPhase;
/**
 * One cell for each entry of `CALL_PHASES`, in the same order. The tuple fixes the number of cells
 * but not their meaning: reordering the phases without moving the columns would still compile and
 * shift every rule. A new phase needs a longer tuple and a further cell in each row.
 */
type Row = readonly [Cell, Cell, Cell, Cell, Cell, Cell, Cell];

/** What each event does in each phase: "no" = rejected, "-" = ignored, a phase = go there. */
// biome-ignore format: a table
const CALL_TRANSITIONS: Readonly<Record<CallEventType, Row>> = {
  //                     idle         dialing       ringingOut  ringingIn     connecting  active   ended
  startCall:            ['dialing',   'no',         'no',       'no',         'no',       'no',    'no'],
  registerOk:           ['-',         'ringingOut', '-',        '-',          '-',        '-',     '-'],
  registerFailed:       ['-',         'ended',      '-',        '-',          '-',        '-',     '-'],
  inviteReceived:       ['ringingIn', 'stay',       'stay',     'stay',       'stay',     'stay',  '-'],
  accept:               ['no',        'no',         'no',       'connecting', 'no',       'no',    'no'],
  reject:               ['no',        'no',         'no',       'ended',      'no',       'no',    'no'],
  cancel:               ['no',        'ended',      'ended',    'no',         'ended',    'no',    'no'],
  hangUp:               ['no',        'no',         'no',       'no',         'no',       'ended', 'no'],
  peerAccepted:         ['-',         '-',          'stay',     '-',          '-',        '-',     '-'],
  peerRejected:         ['-',         '-',          'ended',    '-',          '-',        '-',     '-'],
  peerCancelled:        ['-',         '-',          '-',        'ended',      'ended',    '-',     '-'],
  peerHangUp:           ['-',         '-',          '-',        '-',          'ended',    'ended', '-'],
  peerBusy:             ['-',         '-',          'ended',    '-',          '-',        '-',     '-'],
  handledElsewhere:     ['-',         '-',          'ended',    'ended',      '-',        '-',     '-'],
  takenByOtherDevice:   ['-',         '-',          '-',        '-',          'ended',     '-',     '-'],
  peerJoined:           ['-',         '-',          'active',   '-',          'active',   '-',     '-'],
  peerLeft:             ['-',         '-',          '-',        '-',          '-',        'stay',  '-'],
  peerRejoined:         ['-',         '-',          '-',        '-',          '-',        'stay',  '-'],
  peerUnreachable:      ['-',         '-',          'ended',    '-',          'ended',     '-',     '-'],
  roomReconnecting:     ['-',         '-',          '-',        '-',          '-',        'stay',  '-'],
  roomReconnected:      ['-',         '-',          '-',        '-',          '-',        'stay',  '-'],
  roomDisconnected:     ['-',         'ended',      'ended',    '-',          'ended',    'ended', '-'],
  ringTimeout:          ['-',         '-',          'ended',    'ended',      '-',        '-',     '-'],
  peerReconnectTimeout: ['-',         '-',          '-',        '-',          '-',        'ended', '-'],
  localReconnectTimeout:['-',         '-',          '-',        '-',          '-',        'ended', '-'],
  tick:                 ['-',         '-',          '-',        '-',          '-',        'stay',  '-'],
  toggleMic:            ['no',        'stay',       'stay',     'no',         'stay',     'stay',  'no'],
  toggleSpeaker:        ['no',        'stay',       'stay',     'no',         'stay',     'stay',  'no'],
  toggleCamera:         ['no',        'no',         'no',       'no',         'no',       'stay',  'no'],
  flipCamera:           ['no',        'no',         'no',       'no',         'no',       'stay',  'no'],
  upgradeToVideo:       ['no',        'no',         'no',       'no',         'no',       'stay',  'no'],
  remoteCamChanged:     ['-',         '-',          '-',        '-',          '-',        'stay',  '-'],
  minimize:             ['no',        'stay',       'stay',     'no',         'stay',     'stay',  'no'],
  restore:              ['no',        'stay',       'stay',     'no',         'stay',     'stay',  'no'],
  moveWindow:           ['no',        'stay',       'stay',     'no',         'stay',     'stay',  'no'],
  swapVideos:           ['no',        'stay',       'stay',     'no',         'stay',     'stay',  'no'],
  micPermissionDenied:  ['-',         'ended',      'ended',    'ended',      'ended',    'ended', '-'],
  camPermissionDenied:  ['-',         'stay',       'stay',     'stay',       'stay',     'stay',  '-'],
  peerMute:             ['-',         '-',          '-',        '-',          '-',         'stay',  '-'],
  micFailed:            ['-',         '-',          'stay',     '-',          'stay',      'stay',  '-'],
  dispose:              ['-',         'ended',      'ended',    'ended',      'ended',    'ended', '-'],
};

/**
 * For `cancel` in "connecting" the index is 4, the fifth cell says "ended", and the result is a
 * move there. The same event in "active" hits "no" and is rejected, because an active call is
 * ended by `hangUp`. `peerAccepted` in "ringingOut" only stays: the caller's side becomes "active"
 * with `peerJoined`.
 */
export function callTransition(event: CallEventType, phase: CallPhase): CallTransition {
  // A phase that is not in the list has index -1 and finds no cell, so the event is ignored. An
  // event without a row would throw instead; the `Record` type demands a row for each one.
  const cell = CALL_TRANSITIONS[event][CALL_PHASES.indexOf(phase)] ?? '-';
  if (cell === 'no') return { kind: 'rejected' };
  if (cell === '-') return { kind: 'ignored' };
  // After the checks above, whatever is not "stay" can only be a phase, which lets the cell serve
  // as the target without a cast.
  return cell === 'stay' ? { kind: 'stay' } : { kind: 'go', to: cell };
}
