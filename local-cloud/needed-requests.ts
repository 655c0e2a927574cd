import { REQUESTS, type RequestName } from '#sdk/requests';

/** What the app's screens ask of a vendor's cloud: its stand-in must know all of it. */
export const neededRequests = (vendor: (typeof REQUESTS)[RequestName]['vendor']): RequestName[] =>
  (Object.keys(REQUESTS) as RequestName[]).filter(name => REQUESTS[name].vendor === vendor && 'screens' in REQUESTS[name]);
