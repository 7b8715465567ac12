package com.asterinet.react.tcpsocket;

import android.content.Context;
import android.net.ConnectivityManager;
import android.net.LinkProperties;
import android.net.Network;
import android.net.RouteInfo;
import com.facebook.react.bridge.ReadableMap;
import java.net.InetAddress;
import java.net.ServerSocket;
import javax.net.ssl.SSLSocketFactory;

/** Connects to a printer that only the Wi-Fi reaches, and tells over which network that went. */
public class PrinterNetworks {
    public static void main(String[] args) throws Exception {
        Network mobile = new Network();
        Network wifi = new Network();
        ConnectivityManager manager = new ConnectivityManager();
        manager.networks.put(
                mobile, new LinkProperties(new RouteInfo("0.0.0.0", 0, "10.0.0.1"), new RouteInfo("127.0.0.0", 8, "0.0.0.0")));
        manager.networks.put(
                wifi, new LinkProperties(new RouteInfo("0.0.0.0", 0, "127.0.0.9"), new RouteInfo("127.0.0.0", 24, "0.0.0.0")));
        manager.networks.put(new Network(), null);
        wifi.isRefused = args.length > 0;

        ServerSocket printer = new ServerSocket(0, 1, InetAddress.getByName("127.0.0.1"));
        TcpSocketClient client = new TcpSocketClient(new TcpEventListener(), 1, null);
        client.connect(new Context(manager), "127.0.0.1", printer.getLocalPort(), new ReadableMap(), null, null);
        String network = wifi.bound == client.getSocket() ? "wifi" : mobile.bound != null ? "mobile" : "default";
        System.out.print(network + (client.getSocket().isConnected() ? ", connected" : ""));
        System.exit(0);
    }
}

// What the client needs besides, and does not use here.

class TcpEventListener {
    void onData(int id, byte[] data) {}

    void onEnd(int id) {}

    void onError(int id, Exception error) {}

    void onClose(int id, Exception error) {}

    void onWritten(int id, int messageId, Exception error) {}
}

class ResolvableOption {
    ResolvableOption(String value, boolean needsResolution) {}
}

class KeystoreInfo {
    KeystoreInfo(String name, String caAlias, String certAlias, String keyAlias) {}
}

class SSLCertificateHelper {
    static ReadableMap getCertificateInfo(java.net.Socket socket, boolean isPeer) {
        return null;
    }

    static SSLSocketFactory createBlindSocketFactory() {
        return null;
    }

    static SSLSocketFactory createCustomTrustedSocketFactory(
            Context context, ResolvableOption ca, ResolvableOption key, ResolvableOption cert, KeystoreInfo keystore)
            throws java.security.GeneralSecurityException {
        return null;
    }
}
