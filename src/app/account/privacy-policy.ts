import type { Settings } from '#platform/settings';

interface Paragraph {
  parts: { text: string; bold?: boolean }[];
  isUnnumbered?: boolean;
}

export interface PolicySection {
  title: string;
  paragraphs: Paragraph[];
}

/** Text between asterisks is bold; a paragraph that begins with "~" has no number. */
const paragraph = (text: string): Paragraph => ({
  parts: text
    .replace(/^~/, '')
    .split('*')
    .map((part, index) => ({ text: part, ...(index % 2 === 1 && { bold: true }) }))
    .filter(part => part.text),
  ...(text.startsWith('~') && { isUnnumbered: true }),
});

const section = (title: string, ...paragraphs: string[]): PolicySection => ({ title, paragraphs: paragraphs.map(paragraph) });

export const privacyPolicy = ({ operator, address, contact }: Settings['policy']): PolicySection[] => [
  section(
    'Introduction',
    `${operator}, ${address} (*"we"*), is the controller of the personal data that this app and the services behind it process. The app, your account and these services together are called *"the service"*. This policy tells which data that is, why we need it and what you can ask of us.`,
    '~We process personal data only where the General Data Protection Regulation (EU) 2016/679 allows it: because the contract with you requires it (Article 6(1)(b)), because the law obliges us (Article 6(1)(c)), because we have a legitimate interest, such as keeping the service safe and working (Article 6(1)(f)), or because you have consented (Article 6(1)(a)). You can withdraw a consent at any time.',
  ),
  section(
    'Information we collect and how we use it',
    'Data that you give us: your name, your telephone number and your e-mail address. We use them to create your account, to let you sign in, to connect you with your alarm systems and with the people you share them with, to send you alarms and notices, and to answer you when you ask for help.',
    'Data that the service collects by itself: the address and type of your connection; the times and ways of your sign-ins; your position, if you allow the app to use it; the model and operating system of your phone and the version of the app; reports of errors; and, in browsers, cookies and similar storage.',
    'Data of your home: the state and the events of your alarm system and of the devices connected to it, and the pictures and recordings of your cameras. They are shown to you and to those whom you invited. Pictures that the service itself stores are deleted when they are no longer needed for the purpose for which they were taken, or as soon as you delete them.',
    'We collect data automatically to operate the service and keep it secure, to find and repair faults, to prevent misuse and to improve the service.',
    'We may receive data about you from others: from the installer or dealer who set up your system, from the makers of your alarm equipment, and from Google or Apple if you sign in with them. From these two we receive your name and your e-mail address, never your password.',
    'We may combine the data named above where that is needed for the same purposes. Combined data is protected as personal data for as long as it can be linked to you.',
  ),
  section(
    'Sharing of personal data',
    'We share personal data with the dealers, service providers and installers who look after your system, so far as their work requires it, and with companies that process data on our behalf and under our instructions.',
    'We also share it when the law or an authority requires it, when it is necessary to protect life, property or the security of the service, and when the service or a part of it passes to another company, which is then bound by this policy.',
    'In every other case we disclose your personal data to third parties only with your consent.',
  ),
  section(
    'Newsletters and direct marketing',
    'We send newsletters and offers only if you have agreed to receive them. You can withdraw your consent at any time, through the link in each message or by writing to us. Messages about alarms, faults and your account do not depend on it.',
  ),
  section(
    'Analysis and advertising',
    'We analyse how the service is used in order to improve it. Where we show advertising, we choose it without using the events, pictures or recordings of your home.',
    'Analysis and advertising may be carried out by third parties on our behalf. They are bound by a data processor agreement and may not use the data for purposes of their own.',
  ),
  section(
    'Cookies and similar technology',
    'The service keeps small pieces of data on your device: to keep you signed in, to remember your choices, such as language and theme, and to measure how the service is used. You can delete them in the settings of your browser or phone; you will then have to sign in again and repeat your choices.',
  ),
  section(
    'Links to other pages and social media',
    'The service may contain links to pages and social media of others. What happens to your data there is governed by their own policies, for which we are not responsible.',
  ),
  section(
    'Storage and deletion',
    'We store your account data, the data of your systems and the log of the service for as long as you have an account. After it has ended, we keep only what the law requires us to keep, such as accounting records, and only for as long as it does.',
    `You can have your personal data deleted. You can delete your account in the app, or write to our data-protection officer at ${contact}.`,
  ),
  section(
    'Transfer to other countries',
    'Your data may be processed in any country of the European Union and the European Economic Area.',
    'We transfer data to countries outside this area only if the European Commission has decided that they protect it adequately, or if safeguards such as the standard contractual clauses of the Commission apply.',
  ),
  section(
    'Your rights and duties',
    'You can ask which data we store about you and receive a copy of it. We first have to check your identity, so that nobody else receives your data. You can also ask us to correct, restrict or hand over your data, object to its processing, and complain to the data-protection authority of your country.',
    'Please keep your data correct. What you cannot change in the app yourself, your local service provider changes for you.',
  ),
  section(
    'Information security',
    'We protect your data by technical and organisational measures: connections are encrypted, passwords are never stored in readable form, and only those who need data for their work have access to it. Please keep your passwords and codes secret, and tell us at once if you believe that somebody else knows them.',
  ),
  section(
    'Questions and changes',
    `If you have questions about this policy or about your data, write to ${contact}.`,
    'We may change this policy when the service or the law changes. The date at the top shows when this version was published. We will tell you about important changes before they take effect.',
  ),
];
