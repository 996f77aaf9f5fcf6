/*
 * Carries one SDK operation over the bridge to the phone's core and brings back its answer.
 * `nativeInvoke` finds the operation's row in `NATIVE_SDK_METHODS`, lets it replace files by
 * staged copies, builds the positional arguments and then decodes and completes the result. An
 * unknown operation or a failed staging comes back as a result with `BRIDGE_FAILED`, in the same
 * shape as a failure that the core reports.
 */
import { newOperationID } from '@/base/ids';
import { VrelImSdk } from '@/base/plugins';
import { fieldsOf } from '@/base/records';
import { toBase64 } from '@/base/toBase64';
import { NATIVE_SDK_METHODS, type NativeMethod, type StageFile } from './nativeMethods';

const BRIDGE_FAILED = 10000;
const CHUNK_BYTES = 256 * 1024;

/** What the phone's core answers, told apart by its code alone: a failure is no rejection here. */
interface BridgeResult {
  errCode: number;
  errMsg: string;
  data?: unknown;
  operationID?: string;
}

/**
 * Widened to any string, so that the compiler insists on the check for an operation without a row.
 */
const rows: Record<string, NativeMethod | undefined> = NATIVE_SDK_METHODS;

/** Calls one SDK operation in the phone shell's core. */
export async function nativeInvoke(name: string, ...args: unknown[]): Promise<BridgeResult> {
  const row = rows[name];
  if (!row) return notBridged(name);
  // In `nativeInvoke('logout', 'id1')` the ID is the first argument, in
  // `nativeInvoke('getUsersInfo', list, 'id1')` the second. An empty or non-string ID is replaced
  // by a new one.
  const givenID = args[row.hasNoArgument ? 0 : 1];
  const operationID = typeof givenID === 'string' && givenID ? givenID : newOperationID();
  const staged: string[] = [];
  let input = args[0];
  if (row.prepare) {
    try {
      input = await row.prepare(fieldsOf(input), async (file, fileName) => {
        const path = await stageFileForNative(file, fileName);
        staged.push(path);
        return path;
      });
    } catch (error) {
      console.error(`[native-sdk] ${name}: stage file failed`, error);
      const reason = error instanceof Error ? error.message : String(error);
      return { errCode: BRIDGE_FAILED, errMsg: `native bridge: ${name} stage file failed: ${reason}`, operationID };
    }
  }

  // Read after `prepare`, so `progressKey` and `finish` see the input with the staged paths in it.
  const inputFields = fieldsOf(input);
  const answer = readAnswer(
    await VrelImSdk.invoke({
      method: row.method ?? name,
      args: [operationID, ...row.args(input as never)],
      ...(row.progressKey && { progressKey: row.progressKey(inputFields, operationID) }),
    }),
  );
  // A failed answer loses its data, and `finish` never sees it.
  if (answer.errCode !== 0) return { errCode: answer.errCode, errMsg: answer.errMsg, operationID };
  // Not awaited: the result neither waits for the clean-up nor fails with it.
  if (staged.length > 0) VrelImSdk.stageFileRelease({ paths: staged }).catch(() => undefined);
  const data = parseJsonLoose(answer.data);
  return { ...answer, data: row.finish ? row.finish(data, inputFields) : data, operationID };
}

function notBridged(name: string): BridgeResult {
  const page = globalThis as { __vqNativeMissing?: string[] };
  // Names are kept in call order, repeated ones included.
  page.__vqNativeMissing = [...(page.__vqNativeMissing ?? []), name];
  console.warn(`[native-sdk] not bridged in prototype: ${name}`);
  return { errCode: BRIDGE_FAILED, errMsg: `native bridge: ${name} not bridged` };
}

function readAnswer(answer: unknown): BridgeResult {
  const { errCode, errMsg, data } = fieldsOf(answer);
  // A missing code counts as success. One that is no number becomes NaN, which differs from 0 and
  // therefore counts as a failure.
  return { errCode: Number(errCode ?? 0), errMsg: typeof errMsg === 'string' ? errMsg : '', data };
}

/** The phone's core hands most results over as JSON text. */
export function parseJsonLoose(value: unknown): unknown {
  if (typeof value !== 'string' || value === '') return value;
  try {
    return JSON.parse(value);
  } catch {
    return value;
  }
}

const stageFileForNative: StageFile = async (file, name) => {
  const { id } = await VrelImSdk.stageFileOpen({ name: name || 'file', size: file.size });
  try {
    // A file of 600,000 bytes goes over in slices from 0, 262,144 and 524,288, the last one 75,712
    // bytes long. The awaits keep them in order. An empty file is opened and closed without a
    // slice.
    for (let offset = 0; offset < file.size; offset += CHUNK_BYTES) {
      const data = await toBase64(file.slice(offset, offset + CHUNK_BYTES));
      await VrelImSdk.stageFileAppend({ id, data });
    }
    const { path } = await VrelImSdk.stageFileClose({ id });
    if (!path) throw new Error('stageFileClose returned an empty path');
    return path;
  } catch (error) {
    // A failing discard is ignored, so the caller gets the error that stopped the copy.
    VrelImSdk.stageFileDiscard({ id }).catch(() => undefined);
    throw error;
  }
};
