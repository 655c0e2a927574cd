/** One card of the notification settings. It loads and fails alone; a pull on the page reads all of them anew. */
export abstract class NotificationCard {
  abstract reload(): Promise<unknown>;
}
