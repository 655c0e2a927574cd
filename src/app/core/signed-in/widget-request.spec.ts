import { pathOfWidget } from './widget-request.ts';

it.each([
  ['home://open/widget-select?widgetId=7&email=a%2Bb%40example.com&password=a%26b', '/widget-select?widgetId=7&email=a%2Bb%40example.com&password=a%26b'],
  ['com.googleusercontent.apps.123-abc:/oauth2callback?state=1&code=4/0A', undefined],
  ['https://example.com/main/x-tyco-1/control', undefined],
  ['no address', undefined],
])('an address that opens the app: %s', (address, path) => expect(pathOfWidget(address)).toBe(path));
