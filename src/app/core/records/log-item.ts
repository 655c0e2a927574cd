/** One entry of the app's log: a document of `SystemLog`. */
export interface LogItem {
  title: string;
  subtitle: string | null;
  type: 'info' | 'error';
  uid: string | null;
  versionNumber: string | null;
  versionCode: string | null;
  packageName: string | null;
  cordova: boolean;
  platform: string | null;
  timeStamp: string;
  email: string | null;
  serial: string | null;
  currentUrl: string;
  appName: string | null;
  provider: string | null;
  id: string;
}
