export const PROJECT = 'demo-home';
