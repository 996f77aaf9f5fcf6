/** What the declarations of March 2023 (`@types/web`) lack, though phones have it or are asked for it first (`?`). */
interface Array<T> {
  findLast(isIt: (item: T, index: number) => unknown): T | undefined;
  findLastIndex(isIt: (item: T, index: number) => unknown): number;
}
interface ReadonlyArray<T> {
  findLast(isIt: (item: T, index: number) => unknown): T | undefined;
  findLastIndex(isIt: (item: T, index: number) => unknown): number;
}
interface Element {
  textContent: string;
}
interface Navigator {
  setAppBadge?(count: number): Promise<void>;
  clearAppBadge?(): Promise<void>;
}
interface Permissions {
  query(asked: { name: string }): Promise<PermissionStatus>;
}
interface Response {
  readonly body: ReadableStream<Uint8Array<ArrayBuffer>> | null;
}
