// The app asks beside itself where the local clouds are.
const port = process.env.CLOUD_PORT ?? 8200;
export default { '/cloud.json': { target: `http://localhost:${port}`, pathRewrite: { '^/cloud.json': '/control/addresses' } } };
