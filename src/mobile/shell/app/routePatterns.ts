import { NO_ROUTE_PARAMS, type RouteParams } from '@/mobile/shell/frame/pageContext';

/** A path that was written by hand may hold a "%" that encodes nothing. */
function decodeSegment(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

function matchPattern(pattern: string, segments: string[]): RouteParams | null {
  const parts = pattern.split('/');
  if (parts.length !== segments.length) return null;
  const params: Record<string, string> = {};
  for (const [index, part] of parts.entries()) {
    const segment = segments[index] ?? '';
    if (part.startsWith(':') && segment) params[part.slice(1)] = decodeSegment(segment);
    else if (part !== segment) return null;
  }
  return { ...NO_ROUTE_PARAMS, ...params };
}

/** What a path, with or without a query, leads to in a table of patterns; the first match counts. */
export function matchPath<Target>(
  table: readonly (readonly [pattern: string, target: Target])[],
  path: string,
): { target: Target; params: RouteParams } | null {
  const segments = (path.split('?', 1)[0] ?? '').split('/');
  for (const [pattern, target] of table) {
    const params = matchPattern(pattern, segments);
    if (params) return { target, params };
  }
  return null;
}
