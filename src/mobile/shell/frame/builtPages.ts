let isBuilt: (path: string) => boolean = () => true;

/** Whether this build holds the page of a path: rows and buttons that would lead nowhere are not shown. */
export const hasPage = (path: string): boolean => isBuilt(path);

/** The route table, which lies above all pages, answers for them. */
export function setPageCheck(check: (path: string) => boolean): void {
  isBuilt = check;
}
