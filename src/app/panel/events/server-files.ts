import { outsideAddress } from '#platform/local-clouds';

/** Where a picture or a clip of a PowerManage server lies. The server names only the path. */
export const tycoFile = (host: string, path: string): string => outsideAddress(`https://${host}/${path.replace(/^\/+/, '')}`);
