/** Around the demo homes. */
export const PLACES = [
  { name: 'Storgata 12', town: 'Oslo', latitude: 59.9135, longitude: 10.7522 },
  { name: 'Stortorget', town: 'Oslo', latitude: 59.9127, longitude: 10.7461 },
  { name: 'Byparken', town: 'Oslo', latitude: 59.9166, longitude: 10.7391 },
  { name: 'Fjordgata 3', town: 'Oslo', latitude: 59.9069, longitude: 10.7418 },
  { name: 'Skippergata 20', town: 'Oslo', latitude: 59.9106, longitude: 10.7497 },
  { name: 'Old harbour', town: 'Oslo', latitude: 59.9052, longitude: 10.7553 },
  { name: 'Central station', town: 'Oslo', latitude: 59.9109, longitude: 10.7528 },
  { name: 'Lake road 4', town: 'Nordmarka', latitude: 60.0411, longitude: 10.6502 },
  { name: 'Ski lodge', town: 'Nordmarka', latitude: 60.0587, longitude: 10.6724 },
  { name: 'Széchenyi tér', town: 'Szeged', latitude: 46.2538, longitude: 20.1477 },
  { name: 'Dugonics tér', town: 'Szeged', latitude: 46.2502, longitude: 20.1451 },
  { name: 'Workshop street 9', town: 'Drammen', latitude: 59.7437, longitude: 10.2045 },
];
