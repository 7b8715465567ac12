package android.net;

import java.math.BigInteger;
import java.net.InetAddress;

/** A direct route has the gateway 0.0.0.0, as on Android. */
public class RouteInfo {
    private final InetAddress range;
    private final int length;
    private final InetAddress gateway;

    public RouteInfo(String range, int length, String gateway) throws Exception {
        this.range = InetAddress.getByName(range);
        this.length = length;
        this.gateway = InetAddress.getByName(gateway);
    }

    public InetAddress getGateway() {
        return gateway;
    }

    public IpPrefix getDestination() {
        return new IpPrefix(length);
    }

    public boolean matches(InetAddress address) {
        return prefixOf(address).equals(prefixOf(range));
    }

    private BigInteger prefixOf(InetAddress address) {
        return new BigInteger(1, address.getAddress()).shiftRight(32 - length);
    }
}
