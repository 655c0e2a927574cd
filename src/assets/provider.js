new BroadcastChannel('provider-sign-in').postMessage(location.hash.slice(1));
history.replaceState(null, '', location.pathname);
setTimeout(close, 50);
