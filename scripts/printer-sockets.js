// A config plugin. It corrects five faults of react-native-tcp-socket that cost kitchen tickets.
const mendLibrary = require('./mend-library')

const inBackground = (work) => `executorService.execute(new Runnable() {
            @Override
            public void run() {
                ${work}
            }
        });`

const MENDS = {
  'TcpSocketClient.java': [
    // The library started two threads for every connection and never ended them, until Android refused new ones on a
    // busy day. These end after five idle seconds. Tasks still run in the same order.
    [
      'Executors.newSingleThreadExecutor()',
      'new java.util.concurrent.ThreadPoolExecutor(0, 1, 5, java.util.concurrent.TimeUnit.SECONDS, new java.util.concurrent.LinkedBlockingQueue<Runnable>())',
    ],
    // The app was not told of a lost connection.
    ['private boolean closed = true;', 'private boolean closed = false;'],
    // Connections used Android's default network. That is the mobile one when the printer's Wi-Fi has no internet.
    [
      `if (network != null)
            network.bindSocket(socket);`,
      `if (network != null)
            network.bindSocket(socket);
        else
            bindToNetworkOf(context, remoteInetAddress);`,
    ],
    [
      '    public void startTLS(',
      `    /** Of the networks that reach the address without a router, the one with the narrowest range. */
    private void bindToNetworkOf(Context context, InetAddress address) {
        final android.net.ConnectivityManager manager = (android.net.ConnectivityManager) context.getSystemService(Context.CONNECTIVITY_SERVICE);
        Network nearest = null;
        int prefix = 0;
        for (Network candidate : manager.getAllNetworks()) {
            final android.net.LinkProperties link = manager.getLinkProperties(candidate);
            if (link == null) continue;
            for (android.net.RouteInfo route : link.getRoutes()) {
                final InetAddress router = route.getGateway();
                final int length = route.getDestination().getPrefixLength();
                if ((router == null || router.isAnyLocalAddress()) && length > prefix && route.matches(address)) {
                    nearest = candidate;
                    prefix = length;
                }
            }
        }
        try {
            if (nearest != null) nearest.bindSocket(socket);
        } catch (IOException e) {
            // A VPN may require that everything goes through it.
        }
    }

    public void startTLS(`,
    ],
    // A connection could only be cut off, and the printer lost what it had not read yet.
    [
      '    public ReadableMap getPeerCertificate() {',
      `    /** Says that nothing follows. Closes the socket when that was said before. */
    public void finish() {
        final Socket s = socket;
        try {
            if (s == null || s.isClosed()) return;
            if (s.isOutputShutdown()) destroy();
            else s.shutdownOutput();
        } catch (IOException e) {
            destroy();
        }
    }

    public ReadableMap getPeerCertificate() {`,
    ],
  ],
  'TcpSocketModule.java': [
    // All connections shared two threads, so two printers that were off blocked a third.
    ['Executors.newFixedThreadPool(N_THREADS)', 'Executors.newCachedThreadPool()'],
    ['socketClient.destroy();', 'socketClient.finish();'],
    [
      `public void destroy(final Integer cId) {
        end(cId);`,
      `public void destroy(final Integer cId) {
        ${inBackground('getTcpClient(cId).destroy();')}`,
    ],
  ],
}

module.exports = mendLibrary(
  'react-native-tcp-socket',
  'android/src/main/java/com/asterinet/react/tcpsocket',
  MENDS,
)
