const env = import.meta.env;

/** Tests run without a page. */
const pageOrigin = typeof location === 'undefined' ? 'http://localhost' : location.origin;

const listOf = (text: string | undefined) =>
  (text ?? '')
    .split(',')
    .map((entry) => entry.trim())
    .filter(Boolean);
const withoutTrailingSlash = (url: string) => url.replace(/\/+$/, '');

/** The business server. */
export const apiBase = withoutTrailingSlash(env.VITE_API_BASE || `${pageOrigin}/api`);
/** The REST calls of the message server. */
export const imApiBase = `${apiBase}/im`;
export const imWsUrl = env.VITE_IM_WS_URL || `${pageOrigin.replace(/^http/, 'ws')}/ws`;

/** Where pictures, voice, videos and files live. */
export const mediaHosts = {
  /** object storage: paths that begin with "/object/" */
  storageBase: withoutTrailingSlash(env.VITE_STORAGE_BASE || pageOrigin),
  /** all other relative media paths */
  mediaBase: withoutTrailingSlash(env.VITE_MEDIA_BASE || pageOrigin),
  /** further origins from which files may be downloaded */
  extraOrigins: listOf(env.VITE_MEDIA_ORIGINS),
  /** hosts of development servers, whose media live on the two bases above; a leading dot stands for all subdomains */
  devHosts: ['localhost', '127.0.0.1', ...listOf(env.VITE_DEV_MEDIA_HOSTS)],
};

/** Host names whose invite links open in the app. */
export const deepLinkHosts = listOf(env.VITE_DEEP_LINK_HOSTS || 'vrelmoot.com,app.vrelmoot.com');

/** Who runs this installation, as the legal texts name it; may be empty. */
export const legalOperator = env.VITE_LEGAL_OPERATOR ?? '';
/** Where people reach the operator, as the legal texts give it: an address or a link. */
export const legalContact = env.VITE_LEGAL_CONTACT ?? '';

/** The address of a file that is served beside the page, such as "sounds/ring.mp3". */
export const resolveAssetUrl = (path: string) => new URL(`./${path.replace(/^\/+/, '')}`, document.baseURI).href;
