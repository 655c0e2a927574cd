// Has the browser fetch, beside the app's own script, what the first page shows: its texts and the brand's pictures.
// A wrong guess costs one request. On phones everything lies in the app.
{
  const { brand, languages } = document.currentScript.dataset;
  const stored = name => JSON.parse(localStorage.getItem(`app.${name}`) ?? 'null');
  const fetchSoon = (as, href) => document.head.append(Object.assign(document.createElement('link'), { rel: 'preload', as, crossOrigin: as === 'fetch' ? '' : null, href }));

  const [code] = navigator.language.toLowerCase().split('-');
  fetchSoon('fetch', `assets/i18n/${stored('lang') ?? JSON.parse(languages)[code] ?? 'en'}.json`);
  const prefix = stored('darkTheme') ? 'dark-' : '';
  for (const picture of ['logo.png', 'wavy-s.png']) fetchSoon('image', `assets/images/${brand}/${prefix}${picture}`);
}
