// What the app may do on a phone, and what belongs into its projects for that.
//
// Whoever adds a plugin adds a row here, and nothing else; the projects are made anew each time. A row has a name, and what it needs of:
//   android.permissions      as in Android's list, without "android.permission."
//   android.hardware         what those imply, without "android.hardware."; phones that lack it may install the app all the same
//   android.metaData         name and value for the libraries that a plugin brings, like the picture beside a message
//   ios.asks                 keys of Info.plist under which the iPhone asks; below its question stands `reason`, in the four languages
//   ios.info                 other values of Info.plist
//   ios.entitlements         what Apple must have allowed the app
//   ios.backgroundModes      what goes on while the app isn't on the screen
//   ios.appDelegate          Swift methods through which the system answers a plugin, like the one that gets the address for messages
//   android.files, ios.files contents by path: below android/, and below ios/App/App/, where the app takes them along
// All may depend on the settings; a secret, or a file that Google hands out, comes from there.

import { doorbell } from './doorbell.mjs';

/** Android's names for the languages. */
const FOLDERS = { en: 'values', hu: 'values-hu', no: 'values-nb', se: 'values-sv' };

/** Texts of the project that a plugin takes by their names, in the four languages or the same for all. */
const strings = texts =>
  Object.fromEntries(
    Object.entries(FOLDERS).map(([language, folder]) => {
      const lines = Object.entries(texts).flatMap(([name, text]) => {
        const value = text[language] ?? (language === 'en' && text);
        return value ? [`    <string name="${name}"${text === value ? ' translatable="false"' : ''}>${value}</string>`] : [];
      });
      return [`app/src/main/res/${folder}/plugins.xml`, ['<?xml version="1.0" encoding="utf-8"?>', '<resources>', ...lines, '</resources>', ''].join('\n')];
    }),
  );

export const abilities = ({ firebaseConfig, phone }) => [
  {
    name: 'scanning codes, and a picture for the profile',
    android: { permissions: ['CAMERA'], hardware: ['camera', 'camera.autofocus'] },
    ios: { asks: ['NSCameraUsageDescription'] },
    reason: {
      en: 'The camera scans the code of an invitation or a device, and takes your profile picture.',
      hu: 'A kamera a meghívó vagy az eszköz kódját olvassa be, és a profilképet készíti.',
      no: 'Kameraet skanner koden til en invitasjon eller en enhet, og tar profilbildet ditt.',
      se: 'Kameran skannar koden för en inbjudan eller en enhet, och tar din profilbild.',
    },
  },
  {
    name: 'saving pictures',
    // The app only adds; but the album's plugin can read, too, and Apple wants a reason for whatever an app could do.
    ios: { asks: ['NSPhotoLibraryAddUsageDescription', 'NSPhotoLibraryUsageDescription'] },
    reason: {
      en: 'The app saves pictures of your cameras in your photo album.',
      hu: 'Az alkalmazás a kamerák képeit a fotóalbumba menti.',
      no: 'Appen lagrer bilder fra kameraene dine i fotoalbumet.',
      se: 'Appen sparar bilder från dina kameror i fotoalbumet.',
    },
  },
  {
    name: 'signing in with Google and Apple',
    ios: {
      entitlements: { 'com.apple.developer.applesignin': ['Default'] },
      // Google returns to the app by the client's id turned round.
      info: { CFBundleURLTypes: [{ CFBundleURLSchemes: [firebaseConfig.iosClientId?.split('.').reverse().join('.')] }] },
    },
  },
  {
    name: 'calling for help with the own position',
    // A call goes on while the phone is in a pocket. On Android a note tells so as long as it lasts.
    android: {
      permissions: ['ACCESS_COARSE_LOCATION', 'ACCESS_FINE_LOCATION', 'FOREGROUND_SERVICE', 'FOREGROUND_SERVICE_LOCATION'],
      hardware: ['location', 'location.gps', 'location.network'],
      files: strings({
        capacitor_background_geolocation_notification_icon: 'drawable/sign',
        capacitor_background_geolocation_notification_channel_name: {
          en: 'Position for your group',
          hu: 'Helyzet a csoportjának',
          no: 'Posisjon for gruppen din',
          se: 'Position för din grupp',
        },
      }),
    },
    ios: { asks: ['NSLocationWhenInUseUsageDescription', 'NSLocationAlwaysAndWhenInUseUsageDescription'], backgroundModes: ['location'] },
    reason: {
      en: 'When you call for help, the people of your group see where you are, also while the app is in the background.',
      hu: 'Ha segítséget kér, a csoportja látja, hol van, akkor is, ha az alkalmazás a háttérben fut.',
      no: 'Når du ber om hjelp, ser gruppen din hvor du er, også mens appen er i bakgrunnen.',
      se: 'När du ber om hjälp ser din grupp var du är, även när appen är i bakgrunden.',
    },
  },
  {
    name: 'push messages',
    // The phone gets no address for them before somebody has signed in and agreed.
    android: {
      permissions: ['POST_NOTIFICATIONS'],
      metaData: {
        'com.google.firebase.messaging.default_notification_icon': '@drawable/sign',
        'com.google.firebase.messaging.default_notification_channel_id': 'default_notification_channel',
        firebase_messaging_auto_init_enabled: 'false',
      },
      files: { 'app/google-services.json': phone.firebaseFile, 'app/src/main/res/raw/doorbell.wav': doorbell() },
    },
    ios: {
      info: { FirebaseMessagingAutoInitEnabled: false },
      entitlements: { 'aps-environment': 'development' }, // Xcode makes it "production" for the store
      backgroundModes: ['remote-notification'],
      appDelegate: APP_DELEGATE,
      files: { 'GoogleService-Info.plist': phone.firebaseFile },
    },
  },
];

const APP_DELEGATE = `    func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken deviceToken: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: deviceToken)
    }

    func application(_ application: UIApplication, didFailToRegisterForRemoteNotificationsWithError error: Error) {
        NotificationCenter.default.post(name: .capacitorDidFailToRegisterForRemoteNotifications, object: error)
    }

    func application(_ application: UIApplication, didReceiveRemoteNotification userInfo: [AnyHashable: Any], fetchCompletionHandler completionHandler: @escaping (UIBackgroundFetchResult) -> Void) {
        NotificationCenter.default.post(name: Notification.Name("didReceiveRemoteNotification"), object: completionHandler, userInfo: userInfo)
    }

    /// Keeps the tap that starts the app until the web view stands, and with it the delegate that tells the page.
    private final class FirstTap: NSObject, UNUserNotificationCenterDelegate {
        private var tap: UNNotificationResponse?

        override init() {
            super.init()
            UNUserNotificationCenter.current().delegate = self
            NotificationCenter.default.addObserver(self, selector: #selector(handOn), name: .capacitorViewDidAppear, object: nil)
        }

        func userNotificationCenter(_ center: UNUserNotificationCenter, didReceive response: UNNotificationResponse, withCompletionHandler completionHandler: @escaping () -> Void) {
            tap = response
            completionHandler()
        }

        @objc private func handOn() {
            guard let response = tap else { return }
            tap = nil
            let center = UNUserNotificationCenter.current()
            center.delegate?.userNotificationCenter?(center, didReceive: response, withCompletionHandler: {})
        }
    }

    private let firstTap = FirstTap()`;
